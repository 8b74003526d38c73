/** A project with `scout` and `bob`, and all that starts their work: real processes of the tool's and the script's stand-ins. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { memberLoopsFeature } from '../../src/features/members/memberLoops'
import { createRunningWork } from '../../src/lib/application/requests/runningWork'
import { createRuns } from '../../src/lib/application/requests/runs'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import type { LoopsNeighbours } from '../../src/lib/members/loops/neighbours'
import { createActionTickets } from '../../src/lib/security/actionTickets'
import { createConfirmations } from '../../src/lib/security/confirmations'
import type { AutonomyPolicyConfirmation, AutonomyPolicyScope, MemberOperateEvent } from '../../src/types'
import { type ScriptedTick, scriptedTickPath, startedTicks } from '../fakes/operate/scriptTicks'
import { writeTree } from './cloudFolders/trees'
import { desksAtWork } from './desksAtWork'
import { fakeBridge } from './fakeIpc'
import { nuvroCliAtWork } from './nuvroCliAtWork'

export type { ScriptedTick }

export const progressLine = (text: string) =>
  `NUVRO_MEMBER_OPERATE_PROGRESS\t${JSON.stringify({ kind: 'phase', text })}`

export function loopsAtWork() {
  const desks = desksAtWork()
  const { root } = desks
  const write = (files: Record<string, string>) => writeTree(root, files)
  write({ 'nuvro/team/scout/MEMBER.md': '# Scout\n', 'nuvro/team/bob/MEMBER.md': '# Bob\n' })
  const { bridge, tarquen, page } = fakeBridge()
  const { tool, nuvroCli, runProcessCapture } = nuvroCliAtWork(desks.dataFolder)
  const tickets = createActionTickets()
  const runningWork = createRunningWork()
  onTestFinished(runningWork.endAll)

  const alwaysOn = {
    armMemberAlwaysOnLoop: vi.fn(async () => {}),
    disarmMemberAlwaysOnLoop: vi.fn(),
    syncMemberAlwaysOnAgent: vi.fn<LoopsNeighbours['alwaysOn']['syncMemberAlwaysOnAgent']>(async () => ({
      ok: true,
    })),
    projectMemberAlwaysOnStatus: async () => null,
  }
  const folderTrust = {
    trustForTeam: vi.fn(async () => true),
    askBeforeWork: vi.fn(async () => true),
    mayStartTeam: vi.fn(async () => true),
    mayTeamWork: async () => true,
  }
  const scriptPath = vi.fn(() => scriptedTickPath)
  const scripts = {
    scriptPath,
    scriptCommand: (_name: string, args: string[]) => ({
      command: process.execPath,
      args: [scriptedTickPath, ...args],
      env: nuvroCli.agentPathEnv(),
    }),
  }
  const [isTrustedSender, isLocked, watch, logTelemetry] = [
    vi.fn(() => true),
    vi.fn(() => false),
    vi.fn(),
    vi.fn(),
  ]
  const listProjects = async () => [
    { id: 'p1', kind: 'local' as const, name: 'garden', path: root, addedAt: 1 },
  ]

  const runs = createRuns(runningWork)
  const postInChat = vi.fn(async (_result: { threadId: string; text: string }) => true)

  const loops = memberLoopsFeature({
    bridge,
    isTrustedSender,
    hasAutonomyPolicyConfirmation: createConfirmations(tickets).hasAutonomyPolicyConfirmation,
    safeProjectPathAsync: async path => (path === root ? root : null),
    readProjectsAsync: listProjects,
    runs,
    queueFileOperation: createFileQueue().queueFileOperation,
    nuvroCli,
    runProcessCapture,
    scripts,
    folderTrust,
    whoIsIn: async () => 'ann',
    findQv: async () => '/bin/qv',
    desks,
    isLocked,
    postInChat,
    logTelemetry,
    neighbours: { alwaysOn, tickWatcher: { watch } },
  })
  const events: MemberOperateEvent[] = []
  tarquen.onMemberLoopEvent(event => events.push(event))
  tarquen.onMemberOperateEvent(event => events.push(event))
  const read = (path: string) => readFileSync(join(root, path), 'utf8')

  return {
    ...loops,
    root,
    runs,
    desks,
    tarquen,
    page,
    tool,
    alwaysOn,
    folderTrust,
    scripts,
    listProjects,
    isTrustedSender,
    isLocked,
    postInChat,
    watch,
    logTelemetry,
    events,
    write,
    read,
    scriptTick: (tick: ScriptedTick) => write({ 'tick.json': JSON.stringify(tick) }),
    /** The command line of every tick so far. */
    ticks: () => startedTicks(root),
    /** The person's word, good for one request. */
    confirmed(scope: AutonomyPolicyScope): { confirmAutonomyPolicy: AutonomyPolicyConfirmation } {
      const { ticket, issuedAt } = Object(tickets.issueActionIntentTicket({ kind: 'autonomy-policy', scope }))
      return {
        confirmAutonomyPolicy: {
          confirmed: true,
          source: 'renderer-autonomy-policy',
          scope,
          issuedAt,
          ticket,
        },
      }
    },
  }
}

export const eventually = (condition: () => unknown) => vi.waitUntil(condition, 30_000)
