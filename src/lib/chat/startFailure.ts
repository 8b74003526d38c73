/**
 * Why a started program didn't do its work: the one line of its output that says so, what the owner of the work
 * reads, and what can be done about it.
 */
import { textOf } from '../base/json/fields'
import { collapseSpaces, withoutColourCodes } from '../base/text/plainText'

export interface StartFailureReason {
  line: string
  fix: string
}

export interface PlainStartFailure {
  /** Completes "Could not start: … ." */
  what: string
  fix: string
  /** Nothing better is known than that it didn't start. */
  generic: boolean
}

const NODE_NOT_FOUND = /spawn .*node.* ENOENT/i
const INSTALL_NODE = 'Install Node.js.'
const UPDATE = 'Update Nuvro to the latest version.'
const GIVE_ACCESS = 'Give Nuvro access to the project folder.'
const FREE_SPACE = 'Free up disk space.'

/** The first row that matches gives the fix. */
const FIXES: [when: RegExp, fix: string][] = [
  [NODE_NOT_FOUND, INSTALL_NODE],
  [/cannot find module|module_not_found|syntaxerror|unexpected token/i, UPDATE],
  [
    /not logged in|login|log in|signin|sign in|unauthori[sz]ed|\b401\b|expired token/i,
    'Sign in to that engine again in Settings.',
  ],
  [/enoent|command not found|not installed|no such file/i, 'Install the engine in Settings, Local AI.'],
  [/eacces|permission denied|operation not permitted/i, GIVE_ACCESS],
  [/enospc|no space/i, FREE_SPACE],
  [/spend guard|paid claude model/i, 'Approve the spend or pick a model your plan covers.'],
  [
    /rate.?limit|usage limit|out of usage|out of credits/i,
    'Wait for the limit to reset or pick another engine.',
  ],
]

const DID_NOT_LAUNCH = 'the work did not launch'

/** The first row that matches tells the owner what happened. */
const START_CASES = [
  {
    code: 'app_part_missing',
    // The receipts of runs have longer names.
    when: /member-operate(?!-)|cannot find module|module_not_found/i,
    what: 'part of Nuvro is missing',
    fix: UPDATE,
  },
  {
    code: 'engine_setting_unreadable',
    when: /saved teammate engine|choose an engine/i,
    what: 'its engine setting could not be read',
    fix: 'Open its chat and choose an engine.',
  },
  {
    code: 'engine_unsupported',
    when: /not available with the selected engine|unsupported_engine/i,
    what: 'its engine cannot work continuously yet',
    fix: 'Choose another engine in its chat.',
  },
  {
    code: 'model_invalid',
    when: /selected model is invalid/i,
    what: 'its model setting is not valid',
    fix: 'Choose its model again.',
  },
  { code: 'node_missing', when: NODE_NOT_FOUND, what: 'Node.js is missing', fix: INSTALL_NODE },
  {
    code: 'program_missing',
    when: /\bENOENT\b|command not found|no such file/i,
    what: 'a program it needs is missing',
    fix: UPDATE,
  },
  {
    code: 'not_allowed',
    when: /\b(?:EACCES|EPERM)\b|permission denied|operation not permitted/i,
    what: 'Nuvro was not allowed to start it',
    fix: GIVE_ACCESS,
  },
  { code: 'disk_full', when: /\bENOSPC\b|no space/i, what: 'the disk is full', fix: FREE_SPACE },
  {
    code: 'did_not_launch',
    when: /could not start|could not launch|did not launch/i,
    what: DID_NOT_LAUNCH,
    fix: '',
  },
] as const

export type StartFailureCode = (typeof START_CASES)[number]['code'] | 'other'

/** Words of the machinery and codes, which mean nothing to the owner of the work. */
const PLUMBING = [
  /\b(?:mission|runner|lane|tick|worktree|verifier|crontab|git|operate|spawn|stderr|stdout|exit code)\b/i,
  /\bnuvro (?:member|mission|task|worktree)\b/i,
  /(?:^|\s)--?[a-z]/i,
  /[\\/][\w.-]+[\\/]/,
  /\w\.(?:json|plist|[cm]?js)\b/i,
  /[a-z][-_]\d{4}[-_]\d{2}[-_]\d{2}/i,
  /\b[\da-f]{8,}\b/i,
  /[{}<>$`]/,
  /\bE[A-Z]{3,}\b/,
  /\b[A-Z]{2,6}-\d+\b/,
]

const LONGEST_OWNER_LINE = 90

/** What the owner reads of a run that could not start. */
export function plainStartFailure(raw: unknown): PlainStartFailure {
  const text = collapseSpaces(withoutColourCodes(textOf(raw)))
  const known = START_CASES.find(({ when }) => when.test(text))
  if (known) return { what: known.what, fix: known.fix, generic: known.code === 'did_not_launch' }
  const sentence = text.replace(/[.!?]+$/, '')
  const isPlain =
    sentence && sentence.length <= LONGEST_OWNER_LINE && !PLUMBING.some(word => word.test(sentence))
  if (!isPlain) return { what: DID_NOT_LAUNCH, fix: '', generic: true }
  return { what: sentence.charAt(0).toLowerCase() + sentence.slice(1), fix: '', generic: false }
}

/** The reason as a fixed code, for the usage record. */
export const startFailureCode = (raw: unknown): StartFailureCode =>
  START_CASES.find(({ when }) => when.test(collapseSpaces(raw)))?.code ?? 'other'

export function startFailureReason(output: unknown): StartFailureReason {
  const line = pickErrorLine(output)
  return { line, fix: fixFor(line) }
}

export const fixFor = (line: unknown): string => FIXES.find(([when]) => when.test(textOf(line)))?.[1] ?? ''

/** Every tick begins with this line. */
const ENGINE_LINE = /^Engine for \S+: .* \(from \w+\)\.$/

/** What a dying program writes around its reason: stacks, footers and the dumped fields of the error. */
const NOISE = [
  /^$/,
  /^Node\.js v\d/i,
  /^at\s/,
  /^\^+$/,
  /^node:internal/,
  /^file:\/\//,
  /^throw\s/,
  /^[{}[\]]+,?$/,
  /^(?:code|requireStack|errno|syscall|path|spawnargs|url):/,
  /^Triggered by/i,
  /^\(Use `node --trace/,
  ENGINE_LINE,
]

const LOOKS_LIKE_AN_ERROR =
  /\b[a-z]+Error\b|\bERR_[A-Z_]+\b|\bE[A-Z]{3,}\b|cannot|could not|couldn't|not found|not logged in|unauthori[sz]ed|permission denied|no space/i

const LONGEST_LINE = 200

/** The line of a program's error output that says what went wrong; it is rarely the last one. */
export function pickErrorLine(output: unknown): string {
  const pieces = Array.isArray(output) ? output : [output]
  const lines = pieces
    .flatMap(piece => textOf(piece).split(/\r?\n/))
    .map(line => line.trim())
    .filter(line => !NOISE.some(noise => noise.test(line)))
  return cleanLine(lines.find(line => LOOKS_LIKE_AN_ERROR.test(line)) ?? lines.at(-1) ?? '')
}

function cleanLine(line: string): string {
  const text = shortenPaths(withoutColourCodes(line).trim())
    .replace(/^(?:Uncaught\s+)?Error(?:\s*\[[A-Z_]+\])?:\s*/, '')
    .replace(/\s+/g, ' ')
  return text.slice(0, LONGEST_LINE).trim()
}

/** Absolute paths shrink to their last part; the quotes around them stay. */
const shortenPaths = (text: string) => text.replace(/(?<![\w.~/-])\/(?!\/)[^\s'"]*\/([^\s'"/]+)/g, '$1')
