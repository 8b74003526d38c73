/** Reads experience points, as the command-line tool writes them, into a profile. Field names come in two spellings. */
import { basename } from 'node:path'
import type { CareerXpProfile } from '../../../types'
import { type Fields, firstText, listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'

export const CAREER_XP_PROFILE_SCHEMA = 'nuvro.career_xp_profile.v1'
const CAREER_XP_LEVEL_XP = 1000

export const careerXpLevelFromTotal = (total: number): number =>
  Math.max(1, Math.floor(total / CAREER_XP_LEVEL_XP) + 1)

export function levelProgress(total: number) {
  const level = careerXpLevelFromTotal(total)
  const currentXp = total - (level - 1) * CAREER_XP_LEVEL_XP
  return {
    level,
    nextLevel: level + 1,
    currentXp,
    requiredXp: CAREER_XP_LEVEL_XP,
    remainingXp: Math.max(0, level * CAREER_XP_LEVEL_XP - total),
    percent: Math.round((currentXp / CAREER_XP_LEVEL_XP) * 1000) / 10,
  }
}

export const careerXpWorkspaceName = (root: string): string => basename(root) || root

/** Undefined if the value is no number. */
export function amountOf(value: unknown): number | undefined {
  const amount = Number(value)
  return Number.isFinite(amount) ? amount : undefined
}

export const totalXpOf = (record: Fields): number | undefined =>
  amountOf(field(record, 'total_xp')) ?? amountOf(record.career_xp)

export const integrityStatusOf = (record: Fields): string =>
  text(record, 'integrity_status') || textOf(recordOf(record.integrity).status)

export const integrityNoteOf = (record: Fields): string =>
  text(record, 'integrity_note') || textOf(recordOf(record.integrity).note)

export function normalizeCareerXpProfile(raw: Fields, root: string): CareerXpProfile {
  const progress = recordOf(field(raw, 'next_level_progress'))
  return {
    ok: true,
    schema: text(raw, 'schema') || CAREER_XP_PROFILE_SCHEMA,
    generatedAt: text(raw, 'generated_at') || new Date().toISOString(),
    source: text(raw, 'source') || 'nuvro-cli',
    sourceCommand: text(raw, 'source_command') || 'nuvro xp status --all --json',
    workspaceRoot: root,
    totalXp: totalXpOf(raw),
    todayXp: amount(raw, 'today_xp'),
    level: amount(raw, 'level'),
    receiptsCount: amount(raw, 'receipts_count'),
    workspaceCount: amount(raw, 'workspace_count'),
    verifiedWorkspaceCount: amount(raw, 'verified_workspace_count'),
    leaderboardEligible: Boolean(field(raw, 'leaderboard_eligible')),
    integrityStatus: integrityStatusOf(raw),
    integrityNote: integrityNoteOf(raw),
    nextLevelProgress: {
      level: amount(progress, 'level'),
      nextLevel: amount(progress, 'next_level'),
      currentXp: amount(progress, 'current_xp'),
      requiredXp: amount(progress, 'required_xp'),
      remainingXp: amount(progress, 'remaining_xp'),
      percent: amount(progress, 'percent'),
    },
    latestAcceptedProof: normalizeLatestCareerXpProof(field(raw, 'latest_accepted_proof'), raw),
    workspaces: listOf(raw.workspaces)
      .map(recordOf)
      .map(workspace => ({
        name: text(workspace, 'name'),
        workspaceRoot: text(workspace, 'workspace_root'),
        included: Boolean(workspace.included),
        totalXp: totalXpOf(workspace),
        todayXp: amount(workspace, 'today_xp'),
        integrityStatus: integrityStatusOf(workspace),
      })),
  }
}

function normalizeLatestCareerXpProof(
  proof: unknown,
  workspace: Fields,
): CareerXpProfile['latestAcceptedProof'] {
  if (!isRecord(proof)) return null
  return {
    label: firstText(proof, ['label', 'title']),
    proof: text(proof, 'proof'),
    xp: amountOf(proof.xp ?? proof.reward),
    actor: text(proof, 'actor'),
    acceptedAt: text(proof, 'accepted_at'),
    workspaceName: text(proof, 'workspace_name') || text(workspace, 'name'),
    workspaceRoot: text(proof, 'workspace_root') || text(workspace, 'workspace_root'),
    sourceTaskId: text(proof, 'source_task_id'),
    receiptId: text(proof, 'receipt_id'),
  }
}

const field = (record: Fields, name: string): unknown =>
  name in record ? record[name] : record[name.replace(/_(\w)/g, (_, letter) => letter.toUpperCase())]

const text = (record: Fields, name: string) => textOf(field(record, name))

const amount = (record: Fields, name: string) => amountOf(field(record, name))
