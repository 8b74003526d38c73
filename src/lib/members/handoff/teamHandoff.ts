/**
 * A chat hands work to a teammate, who starts on it in a process of its own. The person allows it first, unless it comes
 * from a teammate whom they have let work by itself. The asker is told once how it went: in the tool's answer when the
 * run dies at once, else later in its chat.
 */
import type { Project } from '../../../types'
import { answerOrRefuse, refuse } from '../../base/answers'
import { within } from '../../base/async/within'
import { codeOf, messageOf } from '../../base/errors'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { type Fields, recordOf, trimmedTextOf } from '../../base/json/fields'
import type { ToolCaller } from '../../security/engineQuestions'
import type { ContinuousChoice } from '../brain/memberEngines'
import { memberThreadLabel } from '../deskKey'
import { memberLoopSlug } from '../identity'
import type { ActiveRuns, MemberRun } from '../loops/activeRuns'
import { stoppedAt } from '../loops/stopRequest'
import { memberProfilePath } from '../memberFiles'
import { asleepText } from '../runChat/runText'
import { type Asker, resolveAsker } from './asker'
import {
  type HandoffEngine,
  type HandoffRecord,
  newHandoffRecord,
  readRecord,
  saveRecord,
} from './handoffRecord'
import { failureOf, type HandoffResult, handoffResult, resultPost, startedText } from './handoffResult'
import {
  failureTextOf,
  type Handoff,
  type HandoffRun,
  type HandoffRunNeeds,
  launchHandoffRun,
} from './handoffRun'
import { createLostHandoffs, endLost, isOpen } from './lostHandoffs'
import { handoffModelFallback } from './modelFallback'

const START_PROOF_MS = 1500
const LONGEST_ASK = 4000
const NO_RUNNER = 'The teammate runner is missing from this install.'

/** `text` is for the engine to read first; a failure has `error` instead. */
export type TeamToolAnswer = Fields & { ok: boolean; text?: string; error?: string }

export interface TeamHandoffNeeds extends HandoffRunNeeds {
  listProjects: () => Promise<Project[]>
  chooseEngine: (root: string, slug: string) => Promise<ContinuousChoice>
  memberRuns: ActiveRuns
  /** The member is being moved or removed. */
  isLocked: (root: string, slug: string) => boolean
  /** Into the asker's chat. */
  postResult: (asker: Asker, text: string) => Promise<unknown>
  /** A run that lives this long has started. */
  startProofMs?: number
}

export function createTeamHandoff(needs: TeamHandoffNeeds) {
  const { listProjects, memberRuns, startProofMs = START_PROOF_MS } = needs

  async function start(args: Fields, caller: ToolCaller): Promise<TeamToolAnswer> {
    const asker = await resolveAsker(await listProjects(), args, caller)
    const { root, from, isAtDesk } = asker
    const [to, ask] = [trimmedTextOf(args.to), trimmedTextOf(args.ask)]
    await checkRequest(root, from, to, ask)
    const busy = `${to} is already working on something. Try again when that run ends.`
    const isTaken = () => needs.isLocked(root, to) || memberRuns.inTheWayOf('handoff', root, to)
    if (isTaken()) return refuse(busy)
    if (stoppedAt(root, to)) return refuse(asleepText(to))
    if (!isAtDesk || !memberRuns.find(root, from)) {
      const question = `Let ${memberThreadLabel(to)} start on this by itself?`
      await caller.askPerson({ question, places: [root], words: ask })
    }

    const memberRun = isTaken() ? undefined : memberRuns.take({ kind: 'handoff', root, slug: to })
    if (!memberRun) return refuse(busy)
    try {
      return await begin(asker, newHandoffRecord(from, to, ask), memberRun)
    } finally {
      // Once a run has begun, `settle` frees the receiver.
      if (!memberRun.child) memberRun.end()
    }
  }

  async function begin(asker: Asker, record: HandoffRecord, memberRun: MemberRun): Promise<TeamToolAnswer> {
    const { root } = asker
    const { id, to } = record
    await saveRecord(root, record)
    const handoff = { asker, record, memberRun }
    const choice = await needs.chooseEngine(root, to).catch(() => null)
    const engine = choice?.ok && choice.agent ? { agent: choice.agent, model: choice.model } : null
    let first: HandoffRun
    try {
      first = await launch(handoff, engine)
    } catch (error) {
      if (codeOf(error) === 'no_script') {
        await saveRecord(root, record, { status: 'failed', result: NO_RUNNER })
        return { ...refuse(`${NO_RUNNER} Update Nuvro to the latest version.`), id }
      }
      const { line, plainReason } = failureOf([messageOf(error)])
      const text = plainReason || 'the run did not launch.'
      await finish(handoff, { status: 'failed', text, failure_reason: line || null })
      return couldNotStart(record, `: ${text}`)
    }
    return proveStart(handoff, first)
  }

  async function proveStart(handoff: Handoff, first: HandoffRun): Promise<TeamToolAnswer> {
    const { asker, record } = handoff
    const { id, to } = record
    const settled = settle(handoff, first)
    await within(startProofMs, first.ended)
    const early = first.exit && (await within(2 * startProofMs + 50, settled))
    if (early && !early.ok)
      return couldNotStart(record, early.plainReason ? `: ${early.plainReason}` : `. ${early.fields.text}`)

    // If the application closes first, its next start posts the result.
    await note(handoff, { asked_in: asker.threadId })
    settled
      .then(result => needs.postResult(asker, resultPost(to, result)))
      .then(() => note(handoff, { asked_in: undefined }))
      .catch(() => {})
    const { engine, fell_back_from } = record
    return {
      ok: true,
      id,
      to,
      status: early ? 'done' : 'running',
      engine: engine ? [engine.agent, engine.model].filter(Boolean).join(' ') : 'its default engine',
      ...(fell_back_from && { fell_back_from }),
      text: startedText(record),
    }
  }

  async function launch(handoff: Handoff, engine: HandoffEngine | null, fellBackFrom?: string | null) {
    const run = await launchHandoffRun(needs, handoff, engine)
    await note(handoff, {
      status: 'running',
      pid: run.child.pid ?? null,
      run_id: handoff.memberRun.runId,
      engine,
      ...(fellBackFrom && { fell_back_from: fellBackFrom }),
    })
    return run
  }

  /** Never rejects. */
  async function settle(handoff: Handoff, run: HandoffRun): Promise<HandoffResult> {
    const end = await run.ended
    const hasFailed = run.exit?.code !== 0 && !run.child.killed
    const fallback = hasFailed && handoffModelFallback(run.engine, failureTextOf(run, end.payload))
    try {
      if (fallback) return settle(handoff, await launch(handoff, fallback, run.engine?.model))
    } catch (error) {
      run.failureLines.push(messageOf(error))
    }
    handoff.memberRun.end()
    const result = handoffResult(run, end, handoff.record)
    await finish(handoff, result.fields)
    return result
  }

  async function status(args: Fields, caller: ToolCaller): Promise<TeamToolAnswer> {
    const { root } = await resolveAsker(await listProjects(), args, caller)
    const record = await readRecord(root, trimmedTextOf(args.id))
    if (!record) return refuse('No handoff with that id in this project.')
    if (isOpen(record) && !memberRuns.byId(record.run_id ?? '')) await endLost(root, record)
    const { id, to, from, text = '', answer = '', created_at, finished_at = null } = record
    return { ok: true, id, to, from, status: record.status, text, answer, created_at, finished_at }
  }

  return {
    tellOfLostHandoffs: createLostHandoffs(needs),

    /** Answers one of `TEAM_TOOLS`. Never rejects. */
    call: (name: string, args: unknown, caller: ToolCaller): Promise<TeamToolAnswer> =>
      answerOrRefuse(() => {
        if (name === 'team_handoff') return start(recordOf(args), caller)
        if (name === 'team_handoff_status') return status(recordOf(args), caller)
        return refuse(`Unknown team tool ${name}.`)
      }),
  }
}

/** Throws the sentence for the engine. */
async function checkRequest(root: string, from: string, to: string, ask: string): Promise<void> {
  if (!memberLoopSlug(to)) throw new Error('Name the teammate to hand this to, like "browser-dev".')
  if (!(await pathExistsAsync(memberProfilePath(root, to))))
    throw new Error(`There is no teammate called ${to} in this project.`)
  if (from.toLowerCase() === to.toLowerCase())
    throw new Error('That is you. Do it here, or hand it to another teammate.')
  if (!ask) throw new Error('Say what they should do.')
  if (ask.length > LONGEST_ASK) throw new Error('The ask is too long. Keep it under 4,000 characters.')
}

/** Ignores a failed write: once there is a run, its end must be told all the same. */
const note = ({ asker, record }: Handoff, news: Partial<HandoffRecord>) =>
  saveRecord(asker.root, record, news).catch(() => {})

const finish = (handoff: Handoff, result: Partial<HandoffRecord>) =>
  note(handoff, { ...result, finished_at: new Date().toISOString() })

const couldNotStart = ({ id, to }: HandoffRecord, why: string): TeamToolAnswer => ({
  ...refuse(`${to} could not start${why}`),
  id,
  status: 'failed',
})
