/** Tries a line on either lane's engine without microphone or speaker. Nothing is spoken, played, queued or written. */
import { tmpdir } from 'node:os'
import type { NightDeepSettings } from '../../../types'
import { SENTENCE_END, safeFallbackReply, sayable } from './answering/replies'
import { buildWakeRegex } from './answering/wakeWords'
import { createAmbientWarmClaude, type WarmClaude } from './answering/warmClaude'
import { createChildren } from './children'
import type { NightModeNeeds } from './contract'
import { nightDateKey } from './day/dayFolder'
import { type DayState, defaultNightState } from './day/dayState'
import { parseDeepOutput, runDeepEngineCall } from './deep/deepEngine'
import { readDeepSettings } from './deep/deepSettings'
import { buildAnswerPrompt, buildDeepPrompt } from './prompts'
import { isDuplicateSpeak, isRepetition, linesOf, spokenText } from './speechText'

type Trial<Need extends keyof NightModeNeeds> = Partial<
  Pick<NightModeNeeds, Need | 'env' | 'resolveClaudeBin'>
> & {
  wakeWords?: string[]
}

/** Leaves a `warmClaude` that it gets running. */
export async function testAnswerLine(
  line: string,
  options: Trial<'answerWith' | 'answerModel'> & { warmClaude?: WarmClaude } = {},
) {
  const { env = process.env, resolveClaudeBin: resolveBin = async () => 'claude' } = options
  const wakePattern = buildWakeRegex(options.wakeWords)
  if (!wakes(line, wakePattern)) throw new Error('test line needs a non-repeated wake word')
  const own = createAmbientWarmClaude({ resolveBin, env, model: options.answerModel })
  const ask = options.answerWith ?? (options.warmClaude ?? own).ask
  const startedMs = Date.now()
  let streamed = ''
  let firstSentenceMs: number | undefined
  const reply = await ask(buildAnswerPrompt('', line), piece => {
    streamed += piece
    if (SENTENCE_END.test(streamed)) firstSentenceMs ??= Date.now() - startedMs
  }).finally(own.stop)
  const elapsedMs = Date.now() - startedMs
  return {
    reply: sayable(reply.trim(), wakePattern) || safeFallbackReply(wakePattern),
    elapsedMs,
    firstSentenceMs: firstSentenceMs ?? elapsedMs,
  }
}

export async function testDeepLine(
  lines: string | string[],
  options: Trial<'deepThinkWith' | 'resolveCodexBin'> &
    NightDeepSettings & { state?: DayState; fastReply?: string } = {},
) {
  const { env = process.env, fastReply = '', deepThinkWith } = options
  const heard = linesOf([lines].flat().join('\n'))
  const wakePattern = buildWakeRegex(options.wakeWords)
  if (!heard.some(line => wakes(line, wakePattern)))
    throw new Error('test lines need a non-repeated wake word')
  const settings = readDeepSettings(options, { auto: 'claude', isAllowed: true })
  const { engine, model, effort } = settings
  const stateJson = JSON.stringify(
    options.state ?? defaultNightState(nightDateKey(), new Date().toISOString()),
    null,
    1,
  )
  const prompt = buildDeepPrompt({ transcript: heard.join('\n'), stateJson, trigger: 'wake', fastReply })

  async function think(): Promise<string> {
    if (deepThinkWith) return deepThinkWith(prompt, { engine, model, effort })
    if (engine !== 'claude' && engine !== 'codex') throw new Error('a trial runs only on Claude or Codex')
    const program =
      (await (engine === 'codex' ? options.resolveCodexBin : options.resolveClaudeBin)?.()) ?? engine
    return runDeepEngineCall({
      program,
      settings,
      prompt,
      cwd: tmpdir(),
      runCapture: createChildren(env).runCapture,
    })
  }

  const startedMs = Date.now()
  const raw = await think()
  const decision = parseDeepOutput(raw)
  if (wakePattern.test(decision.speak) || isDuplicateSpeak(decision.speak, fastReply)) decision.speak = ''
  return { ...decision, engine, model: model || null, effort, raw, elapsedMs: Date.now() - startedMs }
}

const wakes = (line: string, wakePattern: RegExp) => wakePattern.test(spokenText(line)) && !isRepetition(line)
