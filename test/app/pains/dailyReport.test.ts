import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { PainReport } from '../../../src/lib/pains/finder/report'
import { painFiles } from '../../../src/lib/pains/painFiles'
import { fakeAcp } from '../../fakes/acp/fakeAcp'
import { fakeGh } from '../../fakes/gh/fakeGh'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { launchForTest, startApplication } from '../../support/application'
import { RED_TEST, teamCheckout } from '../../support/painsAtWork'
import { answerQuestion, person } from '../../support/person'

/** The first report is due 90 s after the launch. */
const AFTER_90_SECONDS = '--import=data:text/javascript,process.uptime=()=>90'

test('what went wrong in one session is ranked in the next, and handed to its owner', async () => {
  const team = teamCheckout({ 'scripts/test-voice.js': RED_TEST })
  const { home } = team
  const gh = fakeGh()
  const env = { ...fakeAcp().env, ...fakeNuvro().env, ...gh.env, TARQUEN_FAKE_PICK_DIRECTORY: team.root }

  const first = await startApplication({ home, env })
  const { press, reads, say } = person(first.page)
  await press('Add a folder')
  // The team came with it.
  await answerQuestion(await first.otherWindow('Trust this folder?'), 'Trust folder')
  await press('Engine:')
  await first.page.getByRole('menuitemradio', { name: 'Antigravity', exact: true }).click()
  await first.page.getByRole('button', { name: 'Engine: Antigravity' }).waitFor()
  await say('Hello')
  await reads('You said: Hello')
  await expect.poll(() => first.telemetry('turn_end')).toHaveLength(1)
  await say('fails')
  await expect.poll(() => first.telemetry('turn_end')).toHaveLength(2)
  await first.quit()

  await startApplication({ home, env: { ...env, NODE_OPTIONS: AFTER_90_SECONDS } })
  const file = painFiles(join(home, '.tarquen')).report
  await expect.poll(() => existsSync(file), { timeout: 60_000 }).toBe(true)
  const { date, pains }: PainReport = JSON.parse(readFileSync(file, 'utf8'))
  const painOf = (wanted: string) => pains.find(({ id }) => id === wanted)
  expect(painOf('turns.engine_error')).toMatchObject({
    score: 26,
    guard: { value: { turns: 2, completed: 1 } },
  })
  expect(painOf('gate.voice')).toMatchObject({ score: 10, evidence: { tail: 'the kettle is cold' } })
  expect(team.inbox('devin-engine-owner')).toContain(`- [ ] [pain-handoff ph-${date}-`)
  expect(team.inbox('voice-owner')).toMatch(/gate\.voice\] .* Task \S+\. Verify: /)
  expect(team.project.run('worktree', 'list')).not.toContain('tarquen-gates-')
  expect(gh.calls()).toHaveLength(1)

  // The owner runs the commands that its line names.
  async function run(command: RegExp) {
    const [, script, args] = command.exec(team.inbox('voice-owner'))!
    const { exited, printed } = launchForTest({ home, script, args: args!.split(' ') })
    return { status: await exited, ...JSON.parse(printed.out) }
  }
  const stored = readFileSync(file, 'utf8')
  expect(await run(/\(node (scripts\/pain-finder\.js) (.*?)\)/)).toMatchObject({
    status: 0,
    pains: expect.arrayContaining([painOf('gate.voice')]),
  })
  expect(await run(/Verify: node (\S+) (\S+)/)).toMatchObject({ status: 1, outcome: 'waiting', score: 10 })
  expect(readFileSync(file, 'utf8')).toBe(stored)
})
