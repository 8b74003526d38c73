/**
 * What a message asks of the workspace, judged by its words. The backend judges by the same rules and both must agree:
 * a word changed here has to change there.
 */
import { oneOf, says, saysInOrder } from './wordPatterns'

export const COMPUTER_CONTEXT_SCHEMA = 'tarquen.nuvro2.computer_context.v1'

export interface TurnSetting {
  hasWorkspacePath?: boolean
  hasAttachments?: boolean
  hasTaskContext?: boolean
}

const SEPARATOR = /\r?\n\s*---\s*\r?\n/

const CLI_NAME = /\bnuvro\s*-?\s*cli\b|\blocal\s+nuvro\b/i
const CLI_HINT = says('nuvro|cli|local')
const CLI_NOUN = says(
  'skills?|calendar|integrations?|tasks?|goals?|missions?|members?|proof|receipts?|hardness|xp',
)

const NO_FILES =
  /\b(?:do\s+not|don't|dont|without|no)\s+(?:use|read|list|inspect|search|touch|open|look\s+at)?\s*(?:local\s+)?files?\b/i

const LONGEST_GENERIC_ASK = 100
const PARTICULARS = [
  /[\w-]\.[a-z\d]{1,5}\b/i,
  /\//,
  /\b(?:in|under|inside)\s+(?!(?:this|the|our|my)\s+(?:repo|workspace|project|folder|directory)\b)\S/i,
]
const INVENTORY_ASKS = [
  saysInOrder('what|which|show|list', 'files?|folders?|directories|workspace|repo|project'),
  saysInOrder('files?|folders?', 'see|got|have|here|workspace|repo|project'),
  says('what files? do (?:you|we)'),
]

const WORKSPACE_NOUN = says(
  'files?|folders?|repo|workspace|project|directory|tree|code|tests?|scripts?|components?|pages?|views?|modules?|backend|frontend|server|api|routes?|routers?|endpoints?|database|db|schema|config',
)
const WORKSPACE_ACTION = says(
  'open|inspect|search|grep|find|locate|where|look|check|read|edit|change|patch|fix|run|bash|shell|terminal|command|test|npm|pytest|git|commit|push|build|lint|typecheck|install|diff',
)
const SYSTEM_PARTS = 'backend|frontend|server|api|route|router|endpoint|database|db|schema|config'
const WORK_VERBS = 'read|write|change|check|look'
const WORK_OBJECTS = `repo|workspace|project|directory|tree|files?|code|tests?|script|component|page|view|module|${SYSTEM_PARTS}`
const NEWS_WORDS = 'status|latest|changes?'
const NEWS_OBJECTS = `repo|workspace|project|branch|git|commit|diff|files?|code|task|build|tests?|${SYSTEM_PARTS}`
const EXTENSIONS =
  '[cm]?[jt]sx?|py|go|rs|java|rb|php|swift|kt|c|cpp|h|hpp|json|ya?ml|toml|md|txt|s?css|html|sql|sh|env'
const WORKSPACE_ASKS = [
  says("what'?s new"),
  says('(?:current|working) (?:folder|directory|dir|cwd)'),
  /\b(?:which|what)\s*folder\b/i,
  says('(?:dig|drill|look) (?:in|inside|deeper)'),
  saysInOrder(WORK_VERBS, WORK_OBJECTS),
  saysInOrder(WORK_OBJECTS, WORK_VERBS),
  saysInOrder(NEWS_WORDS, NEWS_OBJECTS),
  saysInOrder(NEWS_OBJECTS, NEWS_WORDS),
  says('what can (?:you|we) (?:read|see|access|open)'),
  says('can (?:you|we) (?:read|see|access|open) \\w+'),
  new RegExp(`(?:^|\\s)[\\w.-]+\\.(?:${EXTENSIONS})(?:[\\s?.,:;!]|$)`, 'i'),
  new RegExp(`${oneOf('where|locate|find|which')}.*\\w`, 'i'),
]

const CONNECTOR = says('slack|gmail|email|calendar|drive|docs|github|linear|notion|hubspot')

/** For a message that comes without the person's own words: what stands in front of them ends with a line of three hyphens. */
export const userIntentMessage = (message: unknown): string =>
  (
    String(message ?? '')
      .split(SEPARATOR)
      .at(-1) ?? ''
  ).trim()

/** The person means the product's command-line tool and its records, not the files. */
export function isNuvroCliPrompt(intent: string): boolean {
  return CLI_NAME.test(intent) || (CLI_NOUN.test(intent) && CLI_HINT.test(intent))
}

/** A plain question about which files there are. It gets a listing, and no model sees it. */
export function isFileInventoryPrompt(intent: string): boolean {
  if (!isGenericInventoryAsk(intent) || isNuvroCliPrompt(intent) || negatesFileUse(intent)) return false
  return INVENTORY_ASKS.some(ask => ask.test(intent))
}

export function needsWorkspaceTools(intent: string): boolean {
  if (isNuvroCliPrompt(intent)) return false
  return (
    isFileInventoryPrompt(intent) ||
    (WORKSPACE_NOUN.test(intent) && WORKSPACE_ACTION.test(intent)) ||
    WORKSPACE_ASKS.some(ask => ask.test(intent))
  )
}

export const mentionsConnector = (intent: string): boolean => CONNECTOR.test(intent)

/** An open folder is the computer of its chats, whatever the message says. */
export const hasLocalComputer = ({ hasWorkspacePath = false }: TurnSetting): boolean => hasWorkspacePath

export const shouldUseProjectContext = (intent: string, setting: TurnSetting): boolean =>
  Boolean(setting.hasAttachments || setting.hasTaskContext) || needsWorkspaceTools(intent)

/** All of these judgements at once, as the backend makes them. */
export function resolveDesktopTurn({ message, ...setting }: TurnSetting & { message: unknown }) {
  const intentMessage = userIntentMessage(message)
  const useTools = hasLocalComputer(setting)
  const workspaceIntent = needsWorkspaceTools(intentMessage)
  const nuvroCliIntent = isNuvroCliPrompt(intentMessage)
  return {
    intentMessage,
    computerContext: {
      schema: COMPUTER_CONTEXT_SCHEMA,
      runtime: useTools ? 'local' : 'cloud',
      folder_is_computer: useTools,
      workspace_path_available: useTools,
    },
    useTools,
    useProjectContext: useTools && shouldUseProjectContext(intentMessage, setting),
    workspaceIntent,
    nuvroCliIntent,
    fileInventory: isFileInventoryPrompt(intentMessage),
    needsLocalWorkspace: useTools || workspaceIntent || nuvroCliIntent,
  }
}

const negatesFileUse = (intent: string) => NO_FILES.test(intent)

/** A question that names a file, a folder or anything more must reach the model. */
const isGenericInventoryAsk = (intent: string) =>
  intent.length <= LONGEST_GENERIC_ASK && !PARTICULARS.some(particular => particular.test(intent))
