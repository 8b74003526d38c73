import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { buildComputerHelper, HELPER_NAME, HELPER_OUTPUT, HELPER_SOURCE } from './buildComputerHelper'
import { createComputerHelper } from './computerHelper'
import { createHelperRunner } from './helperRunner'

test('the request travels on the input, the last line is the reply, and every other end is told', async () => {
  const mac = fakeMac()
  const helperPath = mac.machine.program(HELPER_NAME)
  const run = createHelperRunner({ helperPath })
  mac.answer(
    HELPER_NAME,
    { when: 'type', stdout: 'warming up\n{"ok":true}\n\n' },
    { when: 'click', stderr: 'no display\n', status: 1 },
    { hangs: true },
  )
  expect(await run({ op: 'type', text: 'secret' })).toEqual({ ok: true })
  expect(mac.calls()).toMatchObject([{ args: [], input: '{"op":"type","text":"secret"}' }])
  await expect(run({ op: 'click' })).rejects.toThrow('computer helper gave no answer (exit 1): no display')
  await expect(createHelperRunner({ helperPath, timeoutMs: 50 })({ op: 'move' })).rejects.toThrow(
    'timed out after 50ms',
  )
  await expect(createHelperRunner({ helperPath: `${helperPath}-gone` })({ op: 'move' })).rejects.toThrow(
    'ENOENT',
  )
})

/** The stand-in compiler copies its source, so the source must be a program itself. */
function checkout(programs: Record<string, string> = {}) {
  const [mac, root] = [fakeMac(), temporaryFolder()]
  const source = join(root, HELPER_SOURCE)
  mkdirSync(dirname(source), { recursive: true })
  writeFileSync(source, `#!/bin/sh\necho '{"built":true}'\n`)
  const program = (name: string) =>
    programs[name] ?? (name.endsWith(HELPER_NAME) ? name : mac.machine.program(name))
  return { mac, root, source, machine: { ...mac.machine, program } }
}

test('a checkout builds it once for all who ask, again after a failure, and again when its source is newer', async () => {
  const { mac, machine, root, source } = checkout()
  const run = createComputerHelper({ machine, appRoot: root, isReleased: false })
  mac.answer('swiftc', { stderr: '1\n2\n3\n4\n5\n6\n7\n', status: 1 })
  await expect(run({ op: 'probe' })).rejects.toThrow('Could not build the computer helper: 2\n3\n4\n5\n6\n7')
  expect(readdirSync(dirname(join(root, HELPER_OUTPUT)))).toEqual([])

  mac.answer('swiftc')
  expect(await Promise.all([run({ op: 'probe' }), run({ op: 'probe' })])).toEqual([
    { built: true },
    { built: true },
  ])
  await buildComputerHelper({ machine, root })
  expect(mac.calls('swiftc')).toHaveLength(2)
  utimesSync(source, new Date(), new Date(Date.now() + 60_000))
  await buildComputerHelper({ machine, root })
  expect(mac.calls('swiftc')).toHaveLength(3)
})

test('a compiler that is not on the path is found through xcrun; a release and other systems compile nothing', async () => {
  const { mac, machine, root } = checkout({ swiftc: '/nowhere/swiftc' })
  const released = createComputerHelper({ machine, appRoot: root, isReleased: true })
  await expect(released({ op: 'probe' })).rejects.toThrow('ENOENT')
  await expect(buildComputerHelper({ machine: { ...machine, platform: 'linux' }, root })).rejects.toThrow(
    'macOS only',
  )
  await buildComputerHelper({ machine, root })
  expect(mac.calls().map(({ program, args }) => [program, args[0]])).toEqual([['xcrun', 'swiftc']])
})
