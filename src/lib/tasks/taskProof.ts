/** A task is finished or accepted only with a text that says what shows it. Pages judge it by the same rule. */
import { collapseSpaces } from '../base/text/plainText'

export interface TaskProofState {
  ok: boolean
  reason: string
}

const CHECK =
  '\\b(typecheck|build|smoke|test|pytest|verifier|validation|validated|verified|render|diff|sync|lineage|projection)\\b'
const OUTCOME = '\\b(pass|passed|failed|green|ok|reviewed|exit ?0)\\b'

// White space is folded into single spaces before these match.
const GENERIC_COMPLETION_PROOF_RE =
  /^(done|done now|completed?|finished|fixed|handled|ship|shipped|ok|okay|yes|yep|looks good|looks good to me|all set|should be good|works now|approved?|lgtm|failed)$/i
const COMMAND_PROOF_RE =
  /\b(npm run|npm test|node --test|node scripts\/|pnpm|yarn|npx|pytest|python -m|tsc|vite build|git diff --check|curl|nuvro task|\.\/qv|qv --|test -s)\b/i
const HUMAN_PROOF_RE =
  /\b(human approved|human approval|(approved|accepted|reviewed) by|customer (approved|accepted)|replied)\b/i
const RESULT_PAIR_RE = new RegExp(`${CHECK}.{0,80}${OUTCOME}|${OUTCOME}.{0,80}${CHECK}`, 'i')
const PATH_ONLY_PROOF_RE = /(^|[ "'`])(\.{0,2}\/|~\/|nuvro\/runs\/|\.nuvro\/state\/)[^ "'`,;)]/i
const RECEIPT_OR_ARTIFACT_RE =
  /\b(receipt|artifact|screenshot|log|trace|(path|file|bytes|model|opened)=|https?:\/\/)\b/i
const FILE_PROOF_RE =
  /(^|[ "'`])(\.{0,2}\/|~\/|(src|scripts|nuvro|backend|public|resources)\/|package\.json|main\.js|preload\.js|PROJECT_PROOF\.md)/i

/** The first row whose patterns all match decides. */
const RULES: [patterns: RegExp[], ok: boolean, reason: string][] = [
  [[/^$/], false, 'proof required'],
  [[GENERIC_COMPLETION_PROOF_RE], false, 'proof must name what was verified, changed, approved, or produced'],
  [[COMMAND_PROOF_RE], true, 'proof names a command'],
  [[HUMAN_PROOF_RE], true, 'proof names human/customer approval'],
  [[RESULT_PAIR_RE], true, 'proof names a verifier result'],
  [[PATH_ONLY_PROOF_RE], true, 'proof names a receipt or artifact path'],
  [[RECEIPT_OR_ARTIFACT_RE, FILE_PROOF_RE], true, 'proof names a receipt or artifact'],
]

const NO_EVIDENCE =
  'proof needs concrete evidence: command, verifier result, receipt/artifact path, changed file plus validation, or explicit human/customer approval'

export function taskProofState(proof: unknown): TaskProofState {
  const text = collapseSpaces(String(proof ?? ''))
  const [, ok = false, reason = NO_EVIDENCE] =
    RULES.find(([patterns]) => patterns.every(pattern => pattern.test(text))) ?? []
  return { ok, reason }
}

export const taskProofLooksMeaningful = (proof: unknown): boolean => taskProofState(proof).ok
