/** In the chat in which they met, a person can also tell Nuvro to do things in the application itself. */
import { escapeRegExp } from '../../lib/base/text/escapeRegExp'
import { spelledAsTyped } from '../../lib/base/text/spelledAsTyped'
import type { FeedCommand } from '../../lib/feed/relay/feedSnapshotRelay'
import { type KnownFeed, parseFeedIntent, runFeedIntent } from '../../lib/feed/relay/orbFeed'
import type { Project } from '../../types'

export interface CommandContext {
  projects: readonly Project[]
  activeProjectId: string
  openSettings(): void
  addFolder(): void
  /** Absent for a person who is signed in. */
  signIn?(): void
  newChat(projectId: string): void
  /** Absent where the window doesn't offer the feed. */
  feed?: KnownFeed & { open(): void; send(command: FeedCommand): void }
}

export interface CommandAction {
  label: string
  group: 'Action' | 'Project'
  disabled?: boolean
  /** What the person may call it, in lower case. */
  names: readonly string[]
  run(): void
}

export interface CommandIntent {
  answer: string
  run?(): void
}

export const buildCommandActions = (context: CommandContext): CommandAction[] => [
  { label: 'Open settings', group: 'Action', names: ['settings'], run: context.openSettings },
  {
    label: 'Start a new chat',
    group: 'Action',
    names: ['new chat', 'new session'],
    run: () => context.newChat(context.activeProjectId),
  },
  { label: 'Add a folder', group: 'Action', names: ['add a folder'], run: context.addFolder },
  {
    label: 'Sign in',
    group: 'Action',
    names: ['sign in'],
    disabled: !context.signIn,
    run: () => context.signIn?.(),
  },
  ...context.projects.map(({ id, name }) => ({
    label: `Switch to ${name}`,
    group: 'Project' as const,
    names: [`${spelledAsTyped(name)} project`, `new session in ${spelledAsTyped(name)}`],
    run: () => context.newChat(id),
  })),
]

/** Nothing for open-ended work: that goes to the engine. */
export function resolveCommandIntent(text: string, context: CommandContext): CommandIntent | undefined {
  const sentence = spelledAsTyped(text.trim())
    .replace(/[.!?]+$/, '')
    .replace(/^start a /, '')
  if (/^(?:help|what can i say|what commands can i say)$/.test(sentence))
    return { answer: commandHelpText(context) }
  if (sentence === 'what project am i in')
    return {
      answer: `You are in ${context.projects.find(({ id }) => id === context.activeProjectId)?.name ?? 'no project'}.`,
    }
  const aboutFeed = runFeedCommand(text, context)
  if (aboutFeed) return aboutFeed
  // Only the bare request: "open settings.json and fix it" is work.
  const wanted = sentence.replace(new RegExp(`^(?:${VERBS}) (?:the |my )?`), '')
  const action = buildCommandActions(context).find(
    ({ names, disabled }) => !disabled && names.includes(wanted) && isNavigationRequest(sentence, names),
  )
  return action && { answer: `${action.label}: here you go.`, run: action.run }
}

/** The answer is saved in the chat before the window leaves it, so the steps wait for `run`. */
function runFeedCommand(text: string, { feed }: CommandContext): CommandIntent | undefined {
  const intent = parseFeedIntent(text)
  if (!feed || !intent) return undefined
  return {
    answer: runFeedIntent(intent, { ...feed, open() {}, send() {} }),
    run: () => runFeedIntent(intent, feed),
  }
}

export function commandHelpText(context: CommandContext): string {
  const actions = buildCommandActions(context).filter(
    ({ group, disabled }) => group === 'Action' && !disabled,
  )
  const projects = context.projects.map(({ name }) => name)
  const examples = [
    'what project am I in',
    'show me what the threads are doing',
    projects[0] && `start a new session in ${projects[0]}`,
    projects[1] && `switch to ${projects[1]} project`,
    'open settings',
    'edit this app and run typecheck',
  ]
  return [
    `App actions: ${actions
      .slice(0, 6)
      .map(({ label }) => label)
      .join(', ')}.`,
    projects.length > 0 && `Projects I can route: ${projects.slice(0, 4).join(', ')}.`,
    `Try: ${examples.filter(Boolean).join('; ')}.`,
    'Open-ended work still goes to the active project agent.',
  ]
    .filter(Boolean)
    .join('\n')
}

const VERBS = 'open|show|go to|navigate to|jump to|switch to|take me to|launch'

export function isNavigationRequest(sentence: string, names: readonly string[]): boolean {
  const anyName = names.map(escapeRegExp).join('|')
  return new RegExp(`(?:^|\\b(?:${VERBS})\\b.*(?<!\\w))(?:${anyName})(?!\\w)`).test(sentence)
}
