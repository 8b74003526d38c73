import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeCliRoot } from '../../../../../test/support/fixRunsAtWork'
import { gitProject } from '../../../../../test/support/gitProject'
import { loadFleet } from '../fleet'
import { createNativeClaudeReviewer } from './nativeClaudeReviewer'
import { captureNativeReviewPacket } from './reviewPacket'

const sandbox = { fleet: await loadFleet(fakeCliRoot), machine: { platform: 'darwin' as const } }

function candidate(files: Record<string, string | Buffer>) {
  const { project, publish } = gitProject()
  publish()
  project.commit(files)
  return project
}

test('a packet holds each text once, and says what it leaves out', () => {
  const { path } = candidate({
    'README.md': 'A larger garden\n',
    'big.txt': 'x'.repeat(65_537),
    'new.js': 'one\ntwo',
    'odd name.js': 'three\n',
  })
  expect(captureNativeReviewPacket(sandbox, path, 'origin/main', ['new.js', 'gone.js'])).toMatchObject({
    files: [
      { text: 'A larger garden\n' },
      { bytes: 65_537, omitted: expect.any(String) },
      { textRef: { ref: '#/diff', path: 'new.js' } },
      { text: 'three\n' },
    ],
    proofFiles: [{ ref: '#/files/2' }, { deleted: true }],
    map: null,
  })
})

test('what a reviewer could not read fails the capture', () => {
  const project = candidate({ 'b.bin': Buffer.from([1, 0]) })
  const capture = () => captureNativeReviewPacket(sandbox, project.path, 'origin/main')
  expect(capture).toThrow('Changed binary file requires a separate reviewer')
  project.commit({ 'b.bin': Buffer.from([0xff]) })
  expect(capture).toThrow('utf-8')
  symlinkSync('/etc/hosts', join(project.path, 'a-link'))
  project.commit({})
  expect(capture).toThrow('Changed file is not a regular file')
})

test.each([
  ['Fine.\nsignoff: tested\n', false, ''],
  ['REJECT: no test\nSIGNOFF: fine', false, 'Independent review needs one final SIGNOFF or REJECT line'],
  ['SIGNOFF: fine\nBut then again', false, 'Independent review needs one final SIGNOFF or REJECT line'],
  ['SIGNOFF: fine', true, 'The exact candidate changed during independent review'],
])('the review %j, the candidate changed meanwhile: %s', async (result, changes, stderr) => {
  const project = candidate({ 'a.js': 'one\n' })
  const review = createNativeClaudeReviewer({
    sandbox,
    verify: () => ({ status: 0, stdout: '', stderr: '' }),
    verifierCommand: 'npm test',
    model: 'opus',
    target: 'origin/main',
    provider() {
      if (changes) project.write({ 'late.js': '' })
      return { status: 0, stdout: JSON.stringify({ type: 'result', subtype: 'success', result }) }
    },
  })
  expect(await review({ engine: 'claude', worktreePath: project.path })).toMatchObject(
    stderr ? { exitCode: 1, stdout: '', stderr } : { exitCode: 0, stdout: result },
  )
})
