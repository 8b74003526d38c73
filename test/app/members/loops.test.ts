import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { MemberLoopEvent } from '../../../src/types'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { writeTree } from '../../support/cloudFolders/trees'
import { answerQuestion } from '../../support/person'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a teammate is woken on the person’s word, shows at work, and its loop ends when it is archived', async () => {
  const home = temporaryFolder()
  const path = join(home, 'garden')
  writeTree(home, {
    '.tarquen/projects.json': JSON.stringify([{ id: 'p1', name: 'garden', kind: 'local', path }]),
    'garden/nuvro/team/scout/MEMBER.md': '# Scout\n',
  })
  const tool = fakeNuvro()
  tool.fail({ 'member alive': 'hangs afterwards' })
  const app = await startApplication({ home, env: tool.env })
  const team = () => app.inPage((tarquen, path) => tarquen.listProjectTeam(path, true), path)
  expect(await team()).toMatchObject([{ loopStatus: { state: 'ready', now: 'Ready for next wake.' } }])

  const run = app.inPage(async (tarquen, path) => {
    const scope = 'member-loop-run'
    const { ticket, issuedAt } = Object(
      await tarquen.createActionIntentTicket({ kind: 'autonomy-policy', scope }),
    )
    const events: MemberLoopEvent[] = []
    const exit = new Promise(resolve =>
      tarquen.onMemberLoopEvent(event => events.push(event) && event.type === 'exit' && resolve(event)),
    )
    const answer = await tarquen.runMemberLoop(path, 'scout', {
      confirmAutonomyPolicy: { confirmed: true, source: 'renderer-autonomy-policy', scope, issuedAt, ticket },
    })
    if (!answer.ok) throw new Error(answer.error)
    await exit
    return [events[0]?.line, events.at(-1)?.line]
  }, path)
  await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
  await expect.poll(team, { timeout: 30_000 }).toMatchObject([{ loopStatus: { state: 'working' } }])

  expect(
    await app.inPage(
      (tarquen, projectPath) => tarquen.archiveProjectMember({ projectPath, slug: 'scout' }),
      path,
    ),
  ).toMatchObject({ ok: true })
  expect(await run).toEqual(['Started scout.', 'scout loop exited by SIGTERM.'])
  expect(await team()).toEqual([])
})
