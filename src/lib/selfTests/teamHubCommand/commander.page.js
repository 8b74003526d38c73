/**
 * Tests that the Commander answers a question without creating a task, and follows delegated work until it is proven.
 */
import { press, shownText } from '../frame/screen.page.js'
import { enabled, gate, need, one, waitFor } from '../frame/steps.page.js'
import { answerTo, marked } from '../frame/teamHub.page.js'
import {
  followTranscript,
  holdsAll,
  notesOf,
  openTeamHub,
  plainForm,
  readProjection,
  readTasks,
  readTranscript,
  showsAll,
  statusOfTask,
  stopButtonOf,
  storedFor,
  submitCommandText,
} from './hub.page.js'

const STATUS_PROMPT = 'status on it - you can find out?'
const ALIEN_PROMPT = [
  'Alien test. Run for 5 minutes and prove Commander is a live orchestrator.',
  'Show Intent, Action, State, Next, Proof now.',
  'Create/reuse one task only if needed. Launch one child only if needed.',
  'Keep this room updated while it runs. End with exact proof.',
].join(' ')
const SIDECAR_PROMPT =
  'Needs input sidecar test. Ask for human approval before continuing and show the proof boundary.'

const ALIEN_TASK = /Alien test|live orchestrator|Alien orchestrator proof/i
const ALIEN_PROOF = 'fake Codex worker completed Alien orchestrator proof'
const STATE_CARD = [
  /Intent:\s*test live orchestration/i,
  /Work:\s*Alien orchestrator proof/i,
  /Action:\s*(?:created|reused) task; starting child worker/i,
  /State:\s*proof pending/i,
  /Next:\s*Keep going here/i,
  /Proof:\s*pending/i,
  /Details:\s*[a-z]+-\d+\s*·\s*Local Codex/i,
]
const RUNNING_PULSE = [
  /The worker is running/i,
  /Action:\s*running child worker/i,
  /watching worker and reporting here/i,
]
const PROOF_CALLBACK = [/Proof update from [a-z]+-\d+:/i, new RegExp(`Exact proof: ${ALIEN_PROOF}`, 'i')]
const PROOF_RETURNED = /Proof returned;\s*decision next/i

/** @param {string} text */
const hidesRawIds = text => !/\btask_\w+|\bRequest\s+[\w-]+/i.test(text)

/**
 * Waits until all flags are true at once. A failure reports the last value of each.
 * @template {Record<string, boolean>} Flags
 * @param {() => Flags | Promise<Flags>} judge @param {string} sentence @param {number} everyMs
 * @param {() => object | Promise<object>} details
 */
async function gateOnFlags(judge, sentence, everyMs, details) {
  /** @type {Flags | undefined} */
  let flags
  async function look() {
    flags = await judge()
    return Object.values(flags).every(Boolean) ? flags : undefined
  }
  return gate(look, sentence, { everyMs, details: async () => ({ ...flags, ...(await details()) }) })
}

/** @param {import('./hub.page.js').PreparedProject} project */
export async function askForStatus(project) {
  const said = followTranscript(project)
  const beforeTaskCount = (await readTasks(project)).length
  need(await submitCommandText(STATUS_PROMPT), 'Team Commander status prompt could not submit')
  async function judge() {
    // Read before the tasks: a task created for this answer would exist by then.
    const commanderStatusInlineOk = said('assistant') !== ''
    const tasks = await readTasks(project)
    return {
      commanderStatusInlineOk,
      commanderStatusNoTaskOk:
        tasks.length === beforeTaskCount &&
        !tasks.some(({ title }) => title.toLowerCase().includes(STATUS_PROMPT)),
      commanderStatusNoRawIdsOk: hidesRawIds(said()),
    }
  }
  return gateOnFlags(judge, 'Team Commander status prompt did not stay inline', 180, async () => ({
    beforeTaskCount,
    afterProjection: await readProjection(project),
    commanderMessages: readTranscript(project),
  }))
}

/** @param {import('./hub.page.js').PreparedProject} project */
export async function handOverWork(project) {
  const said = followTranscript(project)
  let alienTaskId = ''
  need(await submitCommandText(ALIEN_PROMPT), 'Team Commander alien prompt could not submit')
  async function judge() {
    const starless = said().replaceAll('*', '')
    alienTaskId =
      (await readTasks(project)).find(task => ALIEN_TASK.test(`${task.title}\n${notesOf(task)}`))?.id ?? ''
    return {
      commanderAlienTaskOk: alienTaskId !== '',
      commanderAlienStateCardOk: holdsAll(starless, ...STATE_CARD),
      commanderAlienRunningPulseOk: holdsAll(starless, ...RUNNING_PULSE),
      commanderAlienProofCallbackOk: holdsAll(starless, ...PROOF_CALLBACK),
      commanderAlienNoRawIdsOk: hidesRawIds(said()),
    }
  }
  const flags = await gateOnFlags(
    judge,
    'Team Commander alien handoff did not show live orchestration proof',
    180,
    async () => ({
      projectionResult: await readProjection(project),
      commanderMessages: readTranscript(project),
    }),
  )
  return { alienTaskId, ...flags }
}

/**
 * The Commander's record of the work, in the window's storage and in the project.
 * @param {import('./hub.page.js').PreparedProject} project
 */
export async function readSupervisor(project) {
  const stored = () => storedFor('tarquen:team-commander-supervisor:v1', project)
  const readFile = () => answerTo(bridge => bridge.readTeamCommanderSupervisor(project.path))
  const filed = async () => (await readFile())?.supervisor ?? null

  /** @param {string} flag @param {() => unknown} read @param {string} sentence */
  function holdsProof(flag, read, sentence) {
    async function judge() {
      const record = await read()
      return {
        [`${flag}Ok`]: isProofReady(record),
        [`${flag}NoRawIdsOk`]: hidesRawIds(JSON.stringify(record)),
      }
    }
    return gateOnFlags(judge, sentence, 150, async () => ({ supervisor: await read() }))
  }
  return {
    ...(await holdsProof(
      'commanderSupervisorLedger',
      stored,
      'Team Commander supervisor ledger did not persist alien proof state',
    )),
    ...(await holdsProof(
      'commanderSupervisorProjectState',
      filed,
      'Team Commander supervisor project state did not persist alien proof state',
    )),
    commanderSupervisorProjectStatePath: (await readFile())?.path ?? '',
  }
}

/** @param {unknown} record */
function isProofReady(record) {
  /** @type {Partial<import('../../teamHub/commander/supervisor/record').CommanderSupervisor>} */
  const { schema, latestIntent = '', activeChild: child, nextDecision, proofQueue } = record ?? {}
  return Boolean(
    schema === 'tarquen.team_commander_supervisor.v1' &&
      /Alien test/i.test(latestIntent) &&
      child?.taskRef &&
      child.work === 'Alien orchestrator proof' &&
      child.state === 'proof-ready' &&
      child.action === 'proof callback' &&
      child.proof?.includes(ALIEN_PROOF) &&
      nextDecision === 'next' &&
      proofQueue?.some(proof => new RegExp(ALIEN_PROOF, 'i').test(proof)),
  )
}

/** Only reported: whether the hub shows that the proof has arrived. */
export async function readQueue() {
  const queue = () => shownText(one(`${marked('orchestrator-queue')}, [data-orchestrator-queue]`))
  await openTeamHub()
  return (
    (await waitFor(() => holdsAll(queue(), /Orchestrator Queue/i, PROOF_RETURNED), 150, 5000)) ||
    showsAll(PROOF_RETURNED)
  )
}

/**
 * Only reported: whether work that waits for a person gets safe side work.
 * @param {import('./hub.page.js').PreparedProject} project
 */
export async function startSidecar(project) {
  const said = followTranscript(project)
  const isStarted = () =>
    holdsAll(plainForm(said()), /Loop Supervisor started a safe sidecar/i, /safe sidecar (?:started|reused)/i)
  return (await submitCommandText(SIDECAR_PROMPT)) && waitFor(isStarted, 180, 7000)
}

/** Accepted work has nothing left to stop. @param {import('./hub.page.js').PreparedProject} project @param {string} alienTaskId */
export async function stopHandedWork(project, alienTaskId) {
  const status = () => statusOfTask(project, alienTaskId)
  await openTeamHub()
  if (press(await waitFor(() => enabled(one(stopButtonOf(alienTaskId))), 150, 5000)))
    return gate(async () => (await status()) === 'failed', 'Team Commander alien task did not stop cleanly', {
      everyMs: 250,
      details: async () => ({ alienTaskId, projectionResult: await readProjection(project) }),
    })
  return need(
    /\b(?:done|reviewed)\b/i.test(await status()) || showsAll(/Proof ready/i),
    'Team Commander alien task Stop button missing',
    { alienTaskId },
  )
}
