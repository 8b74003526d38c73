/** Adding people from pasted text and from a CSV file. The backend reads both. */
import { refuse } from '../../../../lib/base/answers'
import { messageOf } from '../../../../lib/base/errors'
import { legibleText } from '../../../../lib/base/text/legibleText'
import { CRM_IMPORT_MAX_CHARS } from '../../../../lib/integrations/crm/desk/importLimit'
import type { CrmImportResult, CrmImportTotal, Outcome } from '../../../../types'
import type { CrmDeskApi } from '../model/crmDeskClient'
import { peopleCount } from '../model/deskRows'

const LARGEST_FILE = 2 * 1024 * 1024
const PROBLEMS_SHOWN = 3

export type ImportFile = Pick<File, 'name' | 'size' | 'arrayBuffer'>

export interface ImportState {
  phase: 'ready' | 'reading' | 'working' | 'done' | 'failed'
  pasted: string
  file?: { name: string; text: string }
  message?: string
}

export type ImportEvent =
  | { type: 'paste'; text: string }
  | { type: 'file'; file?: ImportState['file'] }
  | { type: 'reading' | 'start' }
  | { type: 'fileRejected' | 'done' | 'failed'; message: string }

export function crmImportReducer(state: ImportState, event: ImportEvent): ImportState {
  const { phase, pasted, file } = state
  switch (event.type) {
    case 'paste':
      return phase === 'working'
        ? state
        : { phase: phase === 'reading' ? phase : 'ready', pasted: event.text, file }
    case 'reading':
      return { phase: 'reading', pasted, file }
    case 'file':
      return { phase: 'ready', pasted, file: event.file }
    case 'fileRejected':
      return { phase: 'failed', pasted, message: event.message }
    case 'start':
      return phase === 'reading' || phase === 'working' ? state : { phase: 'working', pasted, file }
    case 'done':
      return { phase: 'done', pasted: '', message: event.message }
    case 'failed':
      return { phase: 'failed', pasted, file, message: event.message }
  }
}

export async function readCrmImportFile(file: ImportFile): Promise<Outcome<{ text: string }>> {
  if (file.size > LARGEST_FILE) return refuse('That file is over 2 MB. Split it and add it in parts.')
  try {
    const text = legibleText(new Uint8Array(await file.arrayBuffer()))
    if (text.length <= CRM_IMPORT_MAX_CHARS) return { ok: true, text }
    return refuse('That file has too much text for one go. Split it and add it in parts.')
  } catch (error) {
    return refuse(messageOf(error, 'Could not read that file.'))
  }
}

/** Imports the texts in turn, until one fails. */
export async function importTexts(
  texts: string[],
  importLeads: CrmDeskApi['importLeads'],
): Promise<CrmImportResult> {
  const total: CrmImportTotal = { added: 0, updated: 0, skipped: 0, problems: [] }
  for (const text of texts) {
    const result = await importLeads({ text })
    if (!result.ok) return result
    for (const count of ['added', 'updated', 'skipped'] as const) total[count] += result[count]
    total.problems = total.problems.concat(result.problems)
  }
  return { ok: true, ...total }
}

export function importSummary({ added, updated, skipped, problems }: CrmImportTotal): string {
  const counts = [
    `Added ${peopleCount(added)}`,
    updated && `updated ${updated}`,
    skipped && `skipped ${skipped}`,
  ]
  const named = problems.slice(0, PROBLEMS_SHOWN).map(({ line, reason }) => `Line ${line}: ${reason}`)
  const more =
    problems.length > PROBLEMS_SHOWN && `${problems.length - PROBLEMS_SHOWN} more lines have problems`
  return `${[counts.filter(Boolean).join(', '), ...named, more].filter(Boolean).join('. ')}.`
}
