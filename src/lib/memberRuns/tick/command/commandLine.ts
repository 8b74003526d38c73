/** The words of a tick's command line. Unknown ones are ignored, and `--name=value` is not read. */
import { AGENT_ENGINES } from '../../../engines/engineFacts'

const DEFAULT_MEMBER = 'score-coach'

export const USAGE = `Runs one tick of one team member, in the project's folder.

  member-operate <slug>                                       plan it and leave a receipt (dry run)
  member-operate <slug> --execute --confirm-autonomy-policy   do the work

  --member <slug>                 the member, instead of the first word
  --keep-working                  a long run with the member's saved model
  --live-proof                    only show that the engine can boot the member
  --max-wall <seconds>            the engine's time (900; 21600 with --keep-working)
  --force                         force the wake
  --no-prime                      take no goal from the mission first
  --json                          print the receipt
  --receipt <path>                where the receipt goes
  --handoff-file <path>           work that a teammate has handed over
  --agent <engine>                ${AGENT_ENGINES.join(', ')}, agy or nuvro
  --model <id>
  --codex-model <id>              --codex-effort <level>
  --devin-model <id>              --devin-permission-mode <mode>
  --permission-mode <mode>        of Claude Code
  --nuvro-bin <path>              the command-line tool
  --claude-bin, --codex-bin, --agy-bin, --grok-bin, --devin-bin, --qv-bin <path>
  --help, -h`

export type CommandLine = ReturnType<typeof readCommandLine>

export function readCommandLine(args: string[]) {
  const has = (name: string): boolean => args.includes(name)
  const value = (name: string): string | undefined => (has(name) && args[args.indexOf(name) + 1]) || undefined
  const isOption = (word = '') => word.startsWith('--')
  const takesValue = (word = '') => isOption(word) && !word.includes('=')
  const bareWord = args.find((word, index) => !isOption(word) && !takesValue(args[index - 1]))
  return { has, value, member: value('--member') || bareWord || DEFAULT_MEMBER }
}

/** Dots alone would lead out of the team's folder. */
export const isTickSlug = (slug: string): boolean => /^[\w.-]+$/.test(slug) && !/^\.\.?$/.test(slug)
