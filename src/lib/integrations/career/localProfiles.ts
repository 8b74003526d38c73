/** A profile from the ledgers on this computer, used when the command-line tool gives none. */
import type { CareerXpProfile } from '../../../types'
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { sum } from '../../base/statistics'
import { type Ledger, readLedger, readLedgers, verifiedCareerXpProjection } from './careerLedgers'
import {
  amountOf,
  careerXpLevelFromTotal,
  careerXpWorkspaceName,
  integrityNoteOf,
  integrityStatusOf,
  levelProgress,
  normalizeCareerXpProfile,
  totalXpOf,
} from './careerXpShape'

/** Lists every ledger, but counts only verified ones. */
export async function readAllCareerXpProjections(
  root: string,
  searchRoot: string,
): Promise<CareerXpProfile | null> {
  const rows = (await readLedgers(searchRoot)).map(rowOf)
  if (rows.length === 0) return null
  rows.sort(
    (a, b) =>
      Number(b.included) - Number(a.included) ||
      (b.total_xp ?? 0) - (a.total_xp ?? 0) ||
      a.name.localeCompare(b.name),
  )
  const counted = rows.filter(row => row.included)
  const totalOf = (name: 'total_xp' | 'today_xp' | 'receipts_count') =>
    sum(counted.map(row => row[name] ?? 0))
  const total = totalOf('total_xp')
  const raw = {
    source: 'nuvro-local-projections',
    source_command: 'local career_xp.projection.json search',
    workspace_count: rows.length,
    verified_workspace_count: counted.length,
    total_xp: total,
    today_xp: totalOf('today_xp'),
    level: careerXpLevelFromTotal(total),
    next_level_progress: levelProgress(total),
    receipts_count: totalOf('receipts_count'),
    latest_accepted_proof: latestProof(counted),
    workspaces: rows,
    integrity_status: counted.length < rows.length ? 'warnings' : 'verified',
    integrity_note:
      'Only verified local ledgers are counted. Public trust still requires cloud/notary attestation.',
  }
  return normalizeCareerXpProfile(raw, root)
}

/** Only this workspace, verified or not: the profile tells which. */
export async function readCareerXpProjection(root: string): Promise<CareerXpProfile | null> {
  const ledger = await readLedger(root)
  const { projection } = ledger
  if (!projection) return null
  const listed = listOf(projection.workspaces).map(recordOf)
  const verifiedListed = listed.filter(row => integrityStatusOf(row) === 'verified').length
  const raw = {
    ...projection,
    source: 'nuvro-local-projection',
    source_command: 'local career_xp.projection.json',
    workspace_count: projection.workspace_count ?? (listed.length || 1),
    verified_workspace_count:
      projection.verified_workspace_count ??
      (listed.length > 0 ? verifiedListed : Number(verifiedCareerXpProjection(projection))),
    integrity_note:
      `${integrityNoteOf(projection)} Partial local projection; all-workspace XP command was unavailable.`.trim(),
    workspaces: listed.length > 0 ? listed : [{ ...rowOf(ledger), included: true }],
  }
  return { ...normalizeCareerXpProfile(raw, root), partial: true }
}

function rowOf({ workspace, projection }: Ledger) {
  const fields = projection ?? {}
  return {
    workspace_root: workspace,
    name: careerXpWorkspaceName(workspace),
    included: verifiedCareerXpProjection(projection),
    total_xp: totalXpOf(fields),
    today_xp: amountOf(fields.today_xp),
    receipts_count: amountOf(fields.receipts_count),
    integrity_status: projection ? integrityStatusOf(projection) || 'unknown' : 'error',
    latest_accepted_proof: recordOf(fields.latest_accepted_proof),
  }
}

function latestProof(rows: ReturnType<typeof rowOf>[]): Fields | undefined {
  const acceptedAt = (proof: Fields) => Date.parse(textOf(proof.accepted_at)) || 0
  return rows
    .filter(row => row.latest_accepted_proof.accepted_at)
    .map(({ latest_accepted_proof, workspace_root, name }) => ({
      ...latest_accepted_proof,
      workspace_root,
      workspace_name: name,
    }))
    .sort((a, b) => acceptedAt(b) - acceptedAt(a))[0]
}
