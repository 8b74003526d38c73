import { readClaudeCapture, UNREADABLE_CAPTURE } from '../claudeCapture'
import chat from '../frame/chat.page.js?raw'
import { alsoFailed, type Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import { poll } from '../frame/poll'
import steps from './contextRouter.page.js?raw'

/** Files of the prepared project: a window's root view, its event stream and its message view. */
export const FIXTURE_PATHS = ['src/App.tsx', 'src/eventStream.ts', 'src/MessageView.tsx']

const PACK_EVIDENCE = [
  '# Nuvro Context Router',
  'route: fix',
  'refresh-interrupted-turn-T1',
  ...FIXTURE_PATHS,
  'included because:',
]
const LOOKS_SECRET = /api[-_]?key|auth[-_]?token|password|secret|-----BEGIN [A-Z\d ]*PRIVATE KEY-----/i

/**
 * Tests that a request for a fix reaches the engine with a small pack of the right breadcrumbs, and without secrets.
 */
export const runContextRouterSmoke: Driver = async run => {
  await showChatList(run)
  const prompt = run.knob('PROMPT', `fix interrupted refresh transcript state in ${FIXTURE_PATHS.join(' ')}`)
  let result = await run.inPage(pageCode(chat, steps)('askForFix', prompt))

  const path = run.knob('CAPTURE_FILE')
  // The record may be missing or incomplete at first.
  const look = () => readClaudeCapture(path).catch(() => undefined)
  const capture = path ? await poll(look, { everyMs: 250, withinMs: run.timeoutMs }) : undefined
  if (!capture)
    result = alsoFailed(result, `${UNREADABLE_CAPTURE}fake Claude capture was not written before timeout`)

  const message = capture?.message ?? ''
  const missing = missingEvidence(message, prompt, run.numberKnob('MAX_PROMPT_BYTES', 12_000))
  if (missing.length > 0)
    result = alsoFailed(result, `missing context-router evidence: ${missing.join(', ')}`)
  return {
    ...result,
    promptBytes: Buffer.byteLength(message),
    itemCount: message.match(/\n\s+included because:/g)?.length ?? 0,
    capture: capture?.summary ?? null,
  }
}

export const missingEvidence = (message: string, prompt: string, maxBytes: number): string[] => [
  ...[...PACK_EVIDENCE, prompt].filter(piece => !message.includes(piece)),
  ...(Buffer.byteLength(message) > maxBytes ? [`prompt<=${maxBytes}B`] : []),
  ...(LOOKS_SECRET.test(message) ? ['no-secrets'] : []),
]
