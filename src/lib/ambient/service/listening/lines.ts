/** Where each heard line goes: nowhere, into a question, to the judge, or into a private idea. */
import type { PrivateLane } from '../answering/privateLane'
import type { Questions } from '../answering/questions'
import type { Speaker } from '../answering/speaker'
import type { JudgeLane } from '../judge/judgeLane'
import type { Night } from '../music/night'
import { isListening, type LaneContext } from '../session'
import { isRepetition, spokenText, stampOf } from '../speechText'
import { CONTEXT_LINES } from './tail'

const HEARD_LINE_LIMIT = 8

export interface LineLanes {
  speaker: Speaker
  questions: Questions
  judge: JudgeLane
  privateLane: PrivateLane
  night: Night
}

export function createLineDispatcher(context: LaneContext, lanes: LineLanes) {
  const { session, needs, timings, now, emit, logEvent } = context
  const { speaker, questions, judge, privateLane, night } = lanes
  let lastLines: { at: string; text: string }[] = []
  let lastEmitMs = -Infinity

  function onLiveLine(line: string): void {
    const { preset, privateMode, wakePattern } = session.settings
    const [text, stamp] = [spokenText(line), stampOf(line)]
    if (speaker.isEcho(text)) return
    count(text, stamp)
    const isAnswerable = preset !== 'night' && !session.isCaptureOnly
    if (isAnswerable && questions.collect(line)) return

    const before = session.recentLines
    session.recentLines = [...before, line].slice(-CONTEXT_LINES)
    if (!isAnswerable) return

    const [hasWakeWord, isFollowUp] = [wakePattern.test(text), speaker.isFollowUp(stamp)]
    if ((hasWakeWord || isFollowUp) && isListening(session) && !isRepetition(line) && questions.takeTurn())
      wake(line, before, isFollowUp)
    else if (hasWakeWord) return
    else if (privateMode) privateLane.collectIdea(text, stamp)
    else judge.maybeJudge(line, before.slice(-2))
  }

  function count(text: string, stamp: string | null): void {
    session.linesHeard++
    lastLines = [...lastLines, { at: stamp ?? '', text }].slice(-HEARD_LINE_LIMIT)
    night.armQuietTimer()
    // Limits how often windows are told, as lines can come several times a second.
    if (now() - lastEmitMs < timings.statusEmitMs) return
    lastEmitMs = now()
    emit()
  }

  function wake(line: string, before: string[], isFollowUp: boolean): void {
    judge.dropHeldLine()
    if (needs.judgeDryRun) judge.record({ action: 'wake', line: spokenText(line) })
    else {
      privateLane.flushIdea()
      speaker.endFollowUp()
      logEvent('wake', { ok: true })
      questions.ask({ trigger: line, before, heardAt: stampOf(line), isWhole: isFollowUp })
    }
  }

  return { onLiveLine, lastLines: () => lastLines }
}
