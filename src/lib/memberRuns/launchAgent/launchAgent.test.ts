import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { type ScriptedTick, scriptedTickPath, scriptTicks } from '../../../../test/fakes/operate/scriptTicks'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { writeJsonAtomic } from '../../base/files/strictJson'
import type { Fields } from '../../base/json/fields'
import { lastingProgram } from '../../base/process/launchAgent'
import { createScriptCommand } from '../../base/process/scriptLauncher'
import { runsFolder } from '../../projects/runsFolder'
import { memberInputFingerprint } from '../batch/inputFingerprint'
import { projectMemberLoopsStatePath } from '../loopFiles'
import { tickReceiptName } from '../receipt/tickReceipt'
import { backgroundRest } from './backgroundRest'
import { type BackgroundTickNeeds, runBackgroundTick } from './backgroundTick'
import { manageMemberAgent } from './manageAgent'
import { memberAlwaysOnAgent } from './memberAlwaysOnAgent'

const receiptOf = ({ receiptPath }: Fields) => JSON.parse(readFileSync(String(receiptPath), 'utf8'))

function agentOnAMac(env: NodeJS.ProcessEnv = {}) {
  const [mac, home] = [fakeMac(), temporaryFolder()]
  const project = join(home, 'R&D')
  mkdirSync(project)
  const manage = (values: Fields) =>
    manageMemberAgent(
      { project, member: 'QA_bot', ...values },
      {
        home,
        env: { PATH: '/bin', API_KEY: 'secret', TARQUEN_BACKEND_URL: 'https://here', ...env },
        machine: mac.machine,
        scriptCommand: createScriptCommand('/app', () => process.env).scriptCommand,
        print() {},
      },
    )
  return { mac, home, project, manage }
}

test('an agent’s label is the same for ever, and tells two projects of one name apart', () => {
  const place = { home: '/home', env: {}, machine: fakeMac().machine }
  const label = (project: string) => memberAlwaysOnAgent(place, project, 'qa_bot').label
  expect(label('/a/My Project_2/')).toBe('example.nuvro.member-always-on.my-project-2.qa-bot.1numzs')
  expect(label('/b/My Project_2')).not.toBe(label('/a/My Project_2'))
})

test('an agent is installed and loaded, reports what is installed, and is removed whatever launchd says', async () => {
  const { mac, home, project, manage } = agentOnAMac()
  const installed = await manage({
    install: true,
    uninstall: true,
    load: true,
    'interval-minutes': '90',
    'max-wall': '5',
  })
  const { label, plistPath } = installed as Record<string, string>
  const written = project.replace('&', '&amp;')
  expect(plistPath).toBe(join(home, 'Library/LaunchAgents', `${label}.plist`))
  expect(readFileSync(plistPath!, 'utf8')).toContain(`<plist version="1.0">
<dict>
  <key>Label</key>
  <string>${label}</string>
  <key>ProgramArguments</key>
  <array>
    <string>${lastingProgram(process.execPath)}</string>
    <string>/app/dist/scripts/member-always-on-runner.js</string>
    <string>--project</string>
    <string>${written}</string>
    <string>--member</string>
    <string>qa_bot</string>
    <string>--max-wall</string>
    <string>60</string>
  </array>
  <key>EnvironmentVariables</key>
  <dict>
    <key>PATH</key>
    <string>/bin</string>
    <key>TARQUEN_BACKEND_URL</key>
    <string>https://here</string>
  </dict>
  <key>StartInterval</key>
  <integer>5400</integer>
  <key>RunAtLoad</key>
  <false/>
  <key>StandardOutPath</key>
  <string>${home}/Library/Logs/Nuvro/${label}.out.log</string>`)
  expect(receiptOf(await manage({}))).toMatchObject({
    action: 'status',
    intervalMinutes: 90,
    maxWallSeconds: 60,
    loaded: true,
  })

  mac.answer('launchctl', { status: 3, stderr: 'No such process' })
  expect(await manage({ uninstall: true, unload: true })).toMatchObject({
    ok: true,
    installed: false,
    loaded: false,
    launchctl: { ok: false, status: 3, stderr: 'No such process' },
  })
  const domain = `gui/${process.getuid?.()}`
  expect(mac.calls().flatMap(({ args }) => (args[0]?.startsWith('boot') ? [args] : []))).toEqual([
    ['bootstrap', domain, plistPath],
    ['bootout', `${domain}/${label}`],
  ])
})

test('without launchd nothing is installed, and it says so', async () => {
  const { home, manage } = agentOnAMac({ MEMBER_LAUNCH_AGENT_PLATFORM_OVERRIDE: 'linux' })
  expect(await manage({ install: true, load: true })).toMatchObject({ ok: false, supported: false })
  expect(existsSync(join(home, 'Library'))).toBe(false)
  await expect(manage({ member: true })).rejects.toThrow('--member <slug> is required')
})

async function backgroundTick(
  row: object | undefined,
  tick: ScriptedTick,
  more: Partial<BackgroundTickNeeds> = {},
) {
  const project = temporaryFolder()
  await writeJsonAtomic(projectMemberLoopsStatePath(project), { members: { Ava: row } })
  const started = scriptTicks(project, [tick])
  const result = runBackgroundTick(
    { project, member: 'Ava', 'max-wall': '60' },
    {
      scriptCommand: (_name, args) => ({
        command: process.execPath,
        args: [scriptedTickPath, ...args],
        env: process.env,
      }),
      isTrusted: async () => true,
      stopSignal: new AbortController().signal,
      ...more,
    },
  )
  return { result, started, receipts: () => readdirSync(join(project, 'nuvro/runs')).length }
}

const checked = (minutesAgo: number, desktopSchedulerPid = process.pid) => ({
  on: true,
  lastTickAt: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
  desktopSchedulerPid,
})

test.each<[string, object | undefined, string | undefined, number]>([
  ['no row', undefined, 'switch_off', 1],
  ['a switch that is not quite on', { on: 'true' }, 'switch_off', 1],
  ['an application that has just checked', checked(14), 'desktop_tick_recent', 0],
  [
    'an engine that can’t keep working',
    { on: true, continuousChoice: { ok: false } },
    'unsupported_engine',
    0,
  ],
  ['an application that has died since', checked(14, 2 ** 22 + 1), undefined, 2],
  ['an application that has stopped checking', checked(16), undefined, 2],
  ['a clock that was set back', checked(-10), undefined, 2],
])('the runner meets %s', async (_, row, skipped, receiptCount) => {
  const { result, started, receipts } = await backgroundTick(row, { payload: { status: 'idle' } })
  expect([(await result).ok, (await result).skipped]).toEqual([true, skipped])
  expect([started().length, receipts()]).toEqual([skipped ? 0 : 1, receiptCount])
})

test('failures in a row rest as long as with the application open', async () => {
  const project = temporaryFolder()
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000)
  const row = { intervalMinutes: 15, keepWorking: null }
  const rest = () => backgroundRest(project, 'ada', row)
  async function ran(minutes: number, more: Fields = {}) {
    const finished_at = minutesAgo(minutes).toISOString()
    const input_fingerprint = await memberInputFingerprint(project, 'ada')
    const receipt = { status: 'failed', finished_at, input_fingerprint, ...more }
    await writeJsonAtomic(join(runsFolder(project), tickReceiptName('ada', minutesAgo(minutes + 1))), receipt)
  }
  await ran(60, { status: 'operated', useful_change: false })
  await ran(45)
  await ran(30)
  expect(await rest()).toBeNull()
  await ran(15)
  expect(await rest()).toMatchObject({ waitMinutes: 30 })
  await ran(1)
  expect(await rest()).toMatchObject({ waitMinutes: 60 })
  // The person asks for something, from a terminal or a phone.
  mkdirSync(join(project, 'nuvro/team/ada'), { recursive: true })
  writeFileSync(join(project, 'nuvro/team/ada/feedback.md'), '- [ ] Water the kale\n')
  expect(await rest()).toBeNull()
  await ran(0)
  expect(await rest()).toMatchObject({ waitMinutes: 120 })
})

test('a switch that came with a folder starts nothing', async () => {
  const { result, started } = await backgroundTick({ on: true }, {}, { isTrusted: async () => false })
  expect(await result).toMatchObject({ ok: true, skipped: 'folder_not_trusted' })
  expect(started()).toEqual([])
})

test('a background tick runs on the saved engine, and its failure is told as one', async () => {
  const failing = {
    payload: { status: 'failed', reason: 'exited 1' },
    code: 1,
    stderr: [`${'x'.repeat(3000)}!`],
  }
  const { result, started } = await backgroundTick({ on: true, continuousChoice: { model: 'm' } }, failing)
  expect(receiptOf(await result)).toMatchObject({
    ok: false,
    member: 'Ava',
    status: 1,
    operateStatus: 'failed',
    operateReason: 'exited 1',
    stderrTail: `${'x'.repeat(1998)}!\n`,
  })
  expect(started()[0]).toMatch(
    /^Ava --receipt .+ --execute --confirm-autonomy-policy --keep-working --max-wall 60 --model m$/,
  )
})

test('a tick is ended when its time is over, and killed when it ignores a stop', async () => {
  const patience = { pastWallMs: -59_900, killAfterMs: 5000 }
  const late = await backgroundTick({ on: true }, { until: 'never' }, { patience })
  expect(receiptOf(await late.result)).toMatchObject({ ok: false, timedOut: true, signal: 'SIGTERM' })

  const stop = new AbortController()
  const stubborn = await backgroundTick(
    { on: true },
    { until: 'never', ignoresStop: true },
    { stopSignal: stop.signal, patience: { pastWallMs: 0, killAfterMs: 10 } },
  )
  await vi.waitFor(() => expect(stubborn.started()).toHaveLength(1), 15_000)
  stop.abort()
  expect(receiptOf(await stubborn.result)).toMatchObject({ ok: false, signal: 'SIGKILL' })
})
