/** `ideas.md`, the morning file: ranked by the deep lane while a session runs, summed up or listed when it ends. */
import { existsSync } from 'node:fs'
import { messageOf } from '../../../base/errors'
import { readTextOrEmpty } from '../../../base/files/fileProbes'
import { inFileQueue } from '../../../base/files/fileQueue'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import { hasText, listOf, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { OWN_SETTINGS_ONLY } from '../../../engines/claude/foreignFolder'
import { ANSWER_MODEL } from '../answering/warmClaude'
import type { IdeasWritten, StopOptions } from '../contract'
import { briefly } from '../failures'
import { buildSummaryPrompt } from '../prompts'
import type { LaneContext } from '../session'
import { linesOf, spokenText } from '../speechText'
import { type Idea, MAX_DEEP_IDEAS } from './dayState'

const SUMMARY_TIMEOUT_MS = 60_000
const SUMMARY_MAX_CHARS = 24_000

export type IdeasFile = ReturnType<typeof createIdeasFile>

export function createIdeasFile({ session, needs, day, children, isoNow, logEvent }: LaneContext) {
  const { live, ideas: path } = session.folder
  let isQuitting = false

  /** From all of the day's sessions. */
  const heardTexts = async () => linesOf(await readTextOrEmpty(live)).map(spokenText)

  async function summarize(texts: string[]): Promise<string> {
    const prompt = buildSummaryPrompt(texts.join('\n').slice(0, SUMMARY_MAX_CHARS))
    if (needs.summarizeWith) return needs.summarizeWith(prompt)
    if (session.settings.fastEngine !== 'claude') return ''
    const claude = await needs.resolveClaudeBin()
    if (isQuitting) return ''
    const model = needs.answerModel ?? ANSWER_MODEL
    return children.runCapture(
      claude,
      [
        '-p',
        prompt,
        '--model',
        model,
        '--output-format',
        'text',
        '--no-session-persistence',
        ...OWN_SETTINGS_ONLY,
      ],
      { timeoutMs: SUMMARY_TIMEOUT_MS, isTied: true },
    )
  }

  return {
    /** Replaces the day's ideas by the proposed ones, and returns whether there were any. */
    applyDeepIdeas(proposed: unknown[]): boolean {
      const ideas = proposed
        .map(recordOf)
        .filter(({ title }) => hasText(title))
        .slice(0, MAX_DEEP_IDEAS)
        .map(({ title, why, lines }) => ({
          title: trimmedTextOf(title).slice(0, 140),
          why: textOf(why).slice(0, 400),
          lines: listOf(lines)
            .slice(0, 8)
            .map(line => String(line).slice(0, 200)),
          sessionAt: session.startedAt,
        }))
      if (ideas.length === 0) return false
      day.state.ideas = ideas
      day.write(path, renderDeepIdeas(ideas, isoNow()))
      return true
    },

    async writeIdeasFile({ fast = false, reason = 'stop' }: StopOptions = {}): Promise<IdeasWritten> {
      if (!session.startedAt) return { ok: false }
      const texts = await heardTexts()
      let summary = ''
      if (!fast && !session.settings.privateMode && texts.length > 0)
        try {
          summary = (await summarize(texts)).trim()
        } catch (error) {
          logEvent('ideas_error', { ok: false, message: briefly(error) })
        }
      const markdown = summary ? `${summary}\n` : plainIdeasMarkdown(texts, reason, isoNow())
      return inFileQueue(needs.queueFileOperation, path, () => writeFileAtomic(path, markdown)).then(
        () => ({ ok: true, path }),
        error => ({ ok: false, path, error: messageOf(error) }),
      )
    },

    /** A quit can't wait for a model. */
    giveUpSummary(): void {
      isQuitting = true
    },

    /** Never overwrites an existing file. */
    async writeAtQuit(): Promise<void> {
      if (!session.startedAt) return
      const texts = await heardTexts()
      await day.written()
      if (texts.length > 0 && !existsSync(path))
        day.write(path, plainIdeasMarkdown(texts, 'app_quit', isoNow()))
    },
  }
}

function renderDeepIdeas(ideas: Idea[], at: string): string {
  const ranked = ideas.map(({ title, why, lines }, index) =>
    [`### ${index + 1}. ${title}`, '', why, ...lines.map(line => `- ${line}`)].join('\n'),
  )
  return `# Ambient ideas\n\nRanked by the deep lane at ${at}.\n\n## Ranked ideas\n\n${ranked.join('\n\n')}\n`
}

function plainIdeasMarkdown(texts: string[], reason: string, at: string): string {
  const lines = (texts.length > 0 ? texts : ['Nothing captured this session.']).map(text => `- ${text}\n`)
  return `# Ambient ideas\n\nStopped ${at} (${reason}).\n\n## Captured lines\n\n${lines.join('')}`
}
