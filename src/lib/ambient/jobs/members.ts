/** The members who may take heard work, as their files describe them now. */
import { join } from 'node:path'
import { recordOf } from '../../base/json/fields'
import { memberProfilePath, teamFolder } from '../../members/memberFiles'
import { listLocalMemberSlugsForProject } from '../../members/roster/localTeam'
import { readTextOrEmpty } from '../../projects/ownFiles'
import { readProjectJson } from '../../projects/projectJson'

const AT_REST = /^(retired|parked|inactive|archived|paused|dormant|disabled|off|sunset|deprecated)$/i
const NO_ENGINE = /^(human|none|off|manual|disabled)$/i

export interface JobMember
  extends Record<'model' | 'effort' | 'status' | 'executable' | 'runner', string | null> {
  slug: string
  role: string
  description: string
  /** The member's engine. */
  agent: string
  /** Needs the person's yes, such as `send-email`. */
  approvalRequired: string[]
}

export async function ambientJobMembers(root: string): Promise<JobMember[]> {
  const { active } = recordOf(await readProjectJson(root, join(teamFolder(root), 'ROSTER.json')))
  const roster = Array.isArray(active) ? active.map(slug => String(slug).trim()) : undefined
  const read = async (slug: string) =>
    parseAmbientJobMember(slug, await readTextOrEmpty(memberProfilePath(root, slug))) ?? []
  const members = await Promise.all((await listLocalMemberSlugsForProject(root)).map(read))
  return members.flat().filter(member => ambientJobMemberEligible(member, roster).ok)
}

/** More lenient than `readFrontMatter`: an overlooked line would put a paused member to work. */
export function parseAmbientJobMember(slug: string, text: string): JobMember | null {
  if (!text) return null
  const block = /^---\n(.*?)\n---/s.exec(text.replaceAll('\r\n', '\n'))?.[1] ?? ''

  function field(name: string): string | null {
    // A key without a value is continued only by an indented line.
    const [, value = ''] = new RegExp(`^${name}:(?:\\s*\\n[ \\t])?(.*)`, 'm').exec(block) ?? []
    const bare = value.replace(/\s#.*/, '').trim()
    return bare.replace(/^(["'])(.*)\1$/, '$2') || null
  }

  const [, inline = '', below = ''] =
    /^[ \t]*approval-required:(.*)((?:\n[ \t]+-[ \t]+[\w-].*)*)/m.exec(block) ?? []
  const approvals = [
    ...inline.replace(/[[\]]/g, '').split(','),
    ...(below.match(/(?<=\n\s+-\s+)[\w-]+/g) ?? []),
  ]
  return {
    slug,
    role: field('role') ?? '',
    description: field('description') ?? '',
    agent: field('agent') ?? 'codex',
    model: field('model'),
    effort: field('effort'),
    status: field('status'),
    executable: field('executable'),
    runner: field('runner'),
    approvalRequired: approvals.map(entry => entry.trim()).filter(Boolean),
  }
}

/** Without a roster, every member counts as on it. */
export function ambientJobMemberEligible(member: JobMember | null, roster?: readonly string[]) {
  const no = (reason: string) => ({ ok: false, reason })
  if (!member?.slug) return no('missing member')
  const { slug, agent, runner, executable } = member
  const status = member.status?.trim().toLowerCase() ?? ''
  if (slug.startsWith('_')) return no('archived member')
  if (roster && !roster.includes(slug)) return no('not on the active roster')
  if (AT_REST.test(status)) return no(`member is ${status}`)
  if (/^(false|no|0)$/i.test(executable ?? '')) return no('member is not executable')
  if ([agent, runner ?? ''].some(engine => NO_ENGINE.test(engine.trim()))) return no('member has no engine')
  return { ok: true, reason: '' }
}
