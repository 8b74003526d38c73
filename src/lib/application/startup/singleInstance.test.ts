import { expect, test } from 'vitest'
import { claimAppInstance, REFUSED_MESSAGE } from './singleInstance'

function launch(argv: string[], shell: { isPackaged?: boolean; lock?: () => boolean } = {}) {
  const effects = { locksAsked: 0, stdout: '', stderr: '', exit: [] as number[] }
  const { action } = claimAppInstance({
    app: {
      isPackaged: shell.isPackaged ?? true,
      getVersion: () => '1.2.3',
      requestSingleInstanceLock: () => {
        effects.locksAsked++
        return shell.lock?.() ?? true
      },
    },
    argv: ['nuvro', ...argv],
    env: {},
    stdout: { write: text => (effects.stdout += text) },
    stderr: {
      write: text => {
        effects.stderr += text
        throw new Error('closed')
      },
    },
    exit: code => effects.exit.push(code),
  })
  return { action, ...effects }
}

const silent = { stdout: '', stderr: '', exit: [] }

test.each([
  ['the first copy', launch([]), { ...silent, action: 'claimed', locksAsked: 1 }],
  [
    'a second copy',
    launch([], { lock: () => false }),
    { action: 'refused', locksAsked: 1, stdout: '', stderr: `${REFUSED_MESSAGE}\n`, exit: [0] },
  ],
  [
    'a folder that allows no locks',
    launch([], {
      lock: () => {
        throw new Error('read-only')
      },
    }),
    { ...silent, action: 'claimed', locksAsked: 1 },
  ],
  [
    'a development build',
    launch([], { isPackaged: false }),
    { ...silent, action: 'isolated', locksAsked: 0 },
  ],
  [
    'a folder of its own',
    launch(['--user-data-dir', '/a']),
    { ...silent, action: 'isolated', locksAsked: 0 },
  ],
  [
    'a question for the version',
    launch(['notes.md', '--version']),
    { action: 'version', locksAsked: 0, stdout: '1.2.3\n', stderr: '', exit: [0] },
  ],
])('who may run: %s', (_, answer, expected) => expect(answer).toEqual(expected))
