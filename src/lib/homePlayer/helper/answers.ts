/** One answer of the model: from the warm helper, or from a process that loads the model for this answer alone. */
import { codeOf } from '../../base/errors'
import { textOf } from '../../base/json/fields'
import type { Launch, LaunchPlan } from './launchPlans'
import {
  type AnswerRequest,
  answerFields,
  keepLastLine,
  type ModelAnswer,
  modelAnswerOf,
  readEvents,
} from './protocol'
import { type Stoppable, stoppable } from './stoppable'
import type { WarmHelper } from './warmHelper'

export interface HomeAnswer extends ModelAnswer {
  path: 'warm' | 'cold'
}

export type Answer = (request: AnswerRequest) => Stoppable<HomeAnswer>

export function createAnswers({
  warm,
  launch,
  plan,
}: {
  warm: WarmHelper
  launch: Launch
  plan: LaunchPlan
}) {
  /** Undefined if the helper fails before its first word: a second attempt then repeats nothing. */
  async function askWarm(request: AnswerRequest, signal: AbortSignal): Promise<ModelAnswer | undefined> {
    const helper = warm.startWarm()
    if (!helper) return undefined
    let hasBegun = false
    function onDelta(text: string): void {
      hasBegun = true
      request.onDelta?.(text)
    }
    try {
      // Stopping doesn't wait for the model to load.
      await Promise.race([helper.ready, new Promise(stopped => signal.addEventListener('abort', stopped))])
      if (signal.aborted || !warm.isCurrent(helper)) return undefined
      return await helper.send({ ...answerFields(request), stream: true }, { onDelta, signal })
    } catch (failure) {
      if (hasBegun) throw failure
      return undefined
    } finally {
      warm.touch(helper)
    }
  }

  function askOnce(request: AnswerRequest, signal: AbortSignal): Promise<ModelAnswer> {
    return new Promise((resolve, reject) => {
      signal.throwIfAborted()
      const { child, end } = launch(plan)
      const lastErrorLine = keepLastLine(child.stderr)
      let result: ModelAnswer | undefined
      let failure = ''
      signal.addEventListener('abort', end)
      readEvents(child.stdout, event => {
        if (event.type === 'delta' && textOf(event.text)) request.onDelta?.(textOf(event.text))
        if (event.type === 'done') result = modelAnswerOf(event)
        if (event.type === 'error') failure = textOf(event.error)
      })
      child.stdin.on('error', error => {
        failure ||= `could not hand him the message (${codeOf(error) || error.message})`
      })
      child.stdin.end(JSON.stringify(answerFields(request)))
      child.on('error', reject)
      child.on('close', (code, endedBy) => {
        if (result && code === 0) return resolve(result)
        const error = new Error(failure || lastErrorLine() || `home player exited ${code}`)
        reject(Object.assign(error, { signal: endedBy }))
      })
    })
  }

  const answer: Answer = request => {
    const run: Stoppable<HomeAnswer> = stoppable(async signal => {
      const fromWarm = await askWarm(request, signal)
      if (fromWarm?.stopped) run.child.kill()
      return fromWarm ? { ...fromWarm, path: 'warm' } : { ...(await askOnce(request, signal)), path: 'cold' }
    })
    return run
  }

  return { answer }
}
