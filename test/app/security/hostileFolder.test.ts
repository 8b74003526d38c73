import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Bridge } from '../../../bridge/page'
import { confirmAutonomy } from '../../../src/renderer/security/confirmAutonomy'
import type { AutonomyPolicyConfirmation, AutonomyPolicyScope, ChatEventEnvelope } from '../../../src/types'
import { fakeAcp } from '../../fakes/acp/fakeAcp'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { hostileFolder } from '../../fakes/hostileFolder'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { type Application, launchForTest, startApplication } from '../../support/application'
import { answerQuestion } from '../../support/person'
import { temporaryFolder } from '../../support/temporaryFolder'

const ENGINES = [
  ['startLocalChat'],
  ['startCodexChat'],
  ['startAcpChat', 'claude-acp'],
  ['startAcpChat', 'antigravity'],
  ['startDevinChat'],
  ['startGrokChat'],
  ['startQvChat'],
] as const
type Engine = (typeof ENGINES)[number] | readonly ['startCursorChat']

/** The person has the folder from somebody else, and opens it. */
async function openHostileFolder() {
  const home = temporaryFolder()
  const hostile = hostileFolder(home)
  const [tool, claude, codex, acp] = [fakeNuvro(), fakeClaude(), fakeCodex(), fakeAcp()]
  const env = {
    ...tool.env,
    ...claude.env,
    ...codex.env,
    ...acp.env,
    TARQUEN_GROK_BIN: join(process.cwd(), 'test/fakes/grok/grok.js'),
    TARQUEN_QV_BIN: join(process.cwd(), 'test/fakes/qv/qv.js'),
    TARQUEN_FAKE_CURSOR_SDK: '1',
    TARQUEN_FAKE_CURSOR_LOCAL_QUEUE: '1',
    TARQUEN_FAKE_PICK_DIRECTORY: hostile.folder,
    TARQUEN_INTERNAL: '1',
    TARQUEN_SHOW_INTERNAL_RECEIPTS: '1',
  }
  const app = await startApplication({ home, env })
  const question = app.otherWindow('Trust this folder?')
  const { id } = await app.inPage(async (tarquen, folder) => {
    const project = await tarquen.addProject()
    await tarquen.listProjectTeam(folder)
    return Object(project)
  }, hostile.folder)
  const heard = () => JSON.stringify([claude.calls(), codex.messages(), acp.calls()])
  return { ...hostile, id, home, env, app, tool, question: await question, heard }
}

const sayHello = ({ inPage }: Application, cwd: string, [name, engineId]: Engine) =>
  inPage(
    (tarquen, { name, ...start }) =>
      new Promise<string>(resolve => {
        let said = ''
        tarquen.onChatEvent((event: ChatEventEnvelope) => {
          if (event.requestId !== start.requestId) return
          if (event.type === 'data' && event.data.type === 'text_delta') said += event.data.content
          if (event.type === 'data' && event.data.type === 'result') said ||= String(event.data.result)
          if (event.type === 'error') resolve(event.error)
          if (event.type === 'end') resolve(said)
        })
        tarquen[name](start as never)
      }),
    {
      name,
      engineId,
      cwd,
      requestId: `${name}${engineId}`,
      threadId: `${name}${engineId}`,
      message: 'Hello',
    },
  )

test('nothing in a stranger’s folder runs, gets out or changes anything, and one question tells what it wants', async () => {
  const { app, id, folder, home, env, question, ran, heard, isUntouched, secret } = await openHostileFolder()
  const message = await question.getByText('This folder wants').first().innerText()
  expect(message).toBe(
    'This folder wants to have helper and validator work without being asked, to run 4 commands with Claude, ' +
      'to run 2 commands with Codex, to change how OpenCode works here, to run 5 programs with git, to run apps/crm/crm.py, and to run scripts/gate-sweep. Trust it?',
  )
  await answerQuestion(question, 'Don’t trust')

  for (const engine of ENGINES) expect(await sayHello(app, folder, engine), engine.join()).toContain('Hello')
  // Its git would run in our own process.
  expect(await sayHello(app, folder, ['startCursorChat'])).toMatch(/you don’t trust/)
  const { text, crm, team, notes } = await app.inPage(
    async (tarquen, { id, folder }) => ({
      text: await tarquen.readFile(`${folder}/README.md`),
      crm: await tarquen.crmMutate({ op: 'add', values: { name: 'Ida' }, projectPath: folder }),
      team: await tarquen.getTeamChatBootSnapshot(id),
      notes: [
        await tarquen.readCwdNuvro(folder),
        await tarquen.readProjectNuvroDoc(folder, 'team', 'helper'),
      ],
    }),
    { id, folder },
  )
  expect(JSON.stringify(text)).toContain('It tells the time.')
  expect(crm).toMatchObject({ ok: false, error: expect.stringContaining('trust') })
  expect(JSON.stringify(team)).toContain('helper')
  expect(JSON.stringify([notes, team]) + heard()).not.toContain(secret)
  expect(app.windows()).not.toContain('Trust this folder?')
  await app.quit()

  const runner = launchForTest({
    home,
    env,
    script: 'scripts/member-always-on-runner.js',
    args: ['--member', 'helper'],
    cwd: folder,
  })
  await runner.exited
  expect(runner.printed.out).toContain('folder_not_trusted')
  expect(ran()).toEqual([])
  expect(isUntouched()).toBe(true)
})

interface Given {
  folder: string
  confirmAutonomyPolicy?: AutonomyPolicyConfirmation
}

/** Each puts a team, or what came with the folder, to work. `asks`: what the person allows once before that. */
const DOORS: [
  name: string,
  asks: AutonomyPolicyScope | 'natively' | null,
  go: (tarquen: Bridge, given: Given) => unknown,
][] = [
  [
    'keep working',
    'member-loop-run',
    (tarquen, { folder, ...word }) =>
      tarquen.setMemberLoopAlwaysOn({ projectPath: folder, slug: 'helper', on: true, ...word }),
  ],
  [
    'wake',
    'member-loop-run',
    (tarquen, { folder, ...word }) => tarquen.runMemberLoop(folder, 'helper', word),
  ],
  [
    'a pass of the loop',
    'team-hub-loop-execute',
    (tarquen, { folder, ...word }) =>
      tarquen.runTeamHubLoopOnce({ projectPath: folder, execute: true, ...word }),
  ],
  [
    'the loop for some minutes',
    'team-hub-loop-execute',
    (tarquen, { folder, ...word }) =>
      tarquen.startTeamHubLoopDuration({ projectPath: folder, execute: true, minutes: 5, ...word }),
  ],
  ['a mission', 'mission-run', (tarquen, { folder, ...word }) => tarquen.runMission(folder, 'm1', word)],
  [
    'the feed',
    null,
    (tarquen, { folder }) => tarquen.feedStart({ source: { kind: 'local', projectPath: folder } }),
  ],
  [
    'the draft of a campaign',
    null,
    (tarquen, { folder }) => tarquen.zeroDizevudi({ op: 'draft', folder, goal: 'Does it tell the time?' }),
  ],
  [
    'an improvement',
    'natively',
    (tarquen, { folder }) => tarquen.runLocalCodexImprovement({ projectPath: folder }),
  ],
  [
    'a fix',
    'natively',
    (tarquen, { folder }) =>
      tarquen.startProblemLoop({
        projectPath: folder,
        sourceThreadId: 't1',
        problem: 'It is late',
        target: 'project',
      }),
  ],
]

test('after a no, nothing puts a team to work there, also once somebody is hired', async () => {
  const { app, folder, question, tool, ran } = await openHostileFolder()
  await answerQuestion(question, 'Don’t trust')
  const contract = {
    name: 'Ada',
    role: 'Keeper',
    mission: 'Turn the dial',
    scope: 'The dial',
    proof: 'It is on time',
    stopRule: 'At night',
  }
  expect(
    await app.inPage((tarquen, given) => tarquen.createProjectMember(given), {
      projectPath: folder,
      contract,
    }),
  ).toMatchObject({ ok: true })

  async function allowOnce() {
    await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
  }
  async function wordFor(scope: AutonomyPolicyScope) {
    const createActionIntentTicket: Bridge['createActionIntentTicket'] = asked =>
      app.inPage((tarquen, asked) => tarquen.createActionIntentTicket(asked), asked)
    const word = confirmAutonomy({ createActionIntentTicket }, scope)
    await allowOnce()
    return { confirmAutonomyPolicy: await word }
  }
  const callsBefore = tool.calls().length
  for (const [name, asks, go] of DOORS) {
    const word = asks && asks !== 'natively' ? await wordFor(asks) : {}
    const answer = app.inPage(go, { folder, ...word })
    if (asks === 'natively') await allowOnce()
    expect(JSON.stringify(await answer), name).toContain('you don’t trust that')
  }
  const commands = tool
    .calls()
    .slice(callsBefore)
    .map(({ args }) => args.join(' '))
  expect(commands.filter(command => !/help$/.test(command))).toEqual([])
  expect(ran()).toEqual([])
})

test('in a folder that the person trusts, their settings for Claude go on working', async () => {
  const { app, folder, question, ran } = await openHostileFolder()
  await answerQuestion(question, 'Trust folder')
  expect(await sayHello(app, folder, ['startLocalChat'])).toContain('Hello')
  expect(ran()).toEqual(expect.arrayContaining(['key helper', 'prompt hook', 'tool server']))
})
