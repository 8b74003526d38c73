/** Reads for the status the markdown documents that people and agents write in the project. */
import { join } from 'node:path'
import { markdownSection } from '../base/text/markdownSection'
import { readTextUnlessMissing } from '../projects/ownFiles'
import { DOCUMENTS } from './batch'

export type Documents = Record<keyof typeof DOCUMENTS, string>
export type DocumentFacts = ReturnType<typeof documentFacts>

const LOOP_LABELS = ['**Owner:**', '**Verifier:**', '**Human gate:**', '**Receipt path:**', '**Stop rule:**']

const REPEAT_RECEIPT_PASSAGES = [
  '> Status: local-repeat-receipt, production/customer proof still pending',
  'personal_context/vision_whiteboard.md',
  'nuvro/experiments/personal-computer-analysis.md',
  'nuvro/runs/overnight-validation-2026-05-10T00-00-00-000Z.json',
  'No production deploy, feedback mutation, customer send, or priced fundraise',
]

/** Rejects if an existing document can't be read. */
export async function readDocuments(root: string): Promise<Documents> {
  const texts = Object.entries(DOCUMENTS).map(async ([name, path]) => [
    name,
    await readTextUnlessMissing(join(root, path)),
  ])
  return Object.fromEntries(await Promise.all(texts))
}

/** The value of the first line "> key: value". */
export function meta(content: string, key: string): string {
  const start = `> ${key}:`
  const line = content.split('\n').find(line => line.startsWith(start)) ?? ''
  return line.slice(start.length).trim()
}

export function documentFacts(documents: Documents, reviewInboxVisible: boolean) {
  const context = {
    reportStatus: meta(documents.weeklyReport, 'status') || 'unknown',
    reviewInboxVisible,
    customerLoopQueueReady: hasReadyCustomerLoopQueue(documents.loopQueue),
    workspaceSeatRepeatReady: hasWorkspaceSeatRepeatReceipt(documents.repeatReceipt),
  }
  const triggers = checklist(markdownSection(documents.fundraise, 'Fundraise Trigger'))
  return {
    ...context,
    splitPlanReady: documents.splitPlan.includes(
      '> Status: ready-for-human-sequencing, no external action authority',
    ),
    readinessChecklist: triggers.map(({ label }) => ({ label, done: readinessDone(label, context) })),
    closeChecklist: checklist(markdownSection(documents.canaryRunbook, 'Close Rule')),
    marketClaimGaps: bullets(markdownSection(documents.proofChain, 'Missing Before Market Claim')),
  }
}

export const artifactsOf = (documents: Documents) =>
  Object.entries(DOCUMENTS).map(([name, path]) => artifact(path, documents[name as keyof Documents]))

function artifact(path: string, content: string) {
  const firstOf = (...keys: string[]) => keys.map(key => meta(content, key)).find(Boolean) ?? null
  return {
    path,
    exists: content !== '',
    status: firstOf('Status', 'status'),
    sourceTask: firstOf('Source task', 'Source tasks', 'source_task'),
  }
}

interface ReadinessContext {
  reportStatus: string
  reviewInboxVisible: boolean
  customerLoopQueueReady: boolean
  workspaceSeatRepeatReady: boolean
}

/** The first phrase found in the label decides. */
function readinessDone(label: string, context: ReadinessContext): boolean {
  const rules = Object.entries({
    'backend feedback batch merged, deployed, and canaried': false,
    'decision traces filled': false,
    'customer-facing proof report is ready': ['proved-in-production', 'sent'].includes(context.reportStatus),
    'Workspace + Seat workflow has a receipt chain': context.workspaceSeatRepeatReady,
    'Review Inbox can show what needs approval': context.reviewInboxVisible,
    'next 2-3 customer loops have named owners and verifiers': context.customerLoopQueueReady,
  })
  return rules.find(([fragment]) => label.toLowerCase().includes(fragment.toLowerCase()))?.[1] ?? false
}

function hasReadyCustomerLoopQueue(content: string): boolean {
  const loops = content.split(/^### Loop /m).slice(1)
  return loops.length >= 3 && loops.every(loop => LOOP_LABELS.every(label => loop.includes(label)))
}

const hasWorkspaceSeatRepeatReceipt = (content: string) =>
  REPEAT_RECEIPT_PASSAGES.every(passage => content.includes(passage))

const trimmedLines = (text: string) => text.split('\n').map(line => line.trim())

/** The unticked boxes only. */
const checklist = (text: string) =>
  trimmedLines(text)
    .filter(line => /\[\s*\]/.test(line))
    .map(line => ({ label: line.replace(/^[-*]?\s*\[\s*\]\s*/, ''), done: false }))

const bullets = (text: string) => trimmedLines(text).flatMap(line => /^[-*]\s+(.*)/.exec(line)?.[1] ?? [])
