/** The members of a business, and what its workspace knows of the project. */
import type { OrbCloudAnswers, OrbCloudWorkspace } from '../../../types'
import { workspaceRoute } from '../../backend/workspaceRoute'
import { type Fields, firstText, listOf, recordOf, textOf } from '../../base/json/fields'
import { isUuid } from '../../base/text/identifiers'
import type { CloudRequest } from './orbBackend'

export async function readCloudContext(
  request: CloudRequest,
  workspace: OrbCloudWorkspace,
): Promise<OrbCloudAnswers['context']> {
  const team = await readMembers(request, workspace)
  const routable = team.filter(isRoutable).map(named)
  const paths = [
    '/nuvro/MAP.md',
    '/nuvro/now.md',
    ...routable.slice(0, 6).map(({ slug }) => `/team/${slug}/MEMBER.md`),
  ]
  const contents = await Promise.all(paths.map(path => readCloudFile(request, workspace, path)))
  return {
    members: routable.filter(({ slug }) => team.filter(row => row.workspace_folder === slug).length === 1),
    beats: contents.flatMap((content, at) =>
      content === null ? [] : `${paths[at]}: ${content.slice(0, 3500)}`,
    ),
  }
}

/** The only member with this folder or agent id, if it can take a job. */
export async function findRoutableMember(request: CloudRequest, workspace: OrbCloudWorkspace, name: string) {
  const [member, another] = (await readMembers(request, workspace)).filter(
    row => row.workspace_folder === name || row.runtime_agent_id === name,
  )
  return member && !another && isRoutable(member) ? named(member) : undefined
}

/** Null if the file can't be read. */
export async function readCloudFile(request: CloudRequest, workspace: OrbCloudWorkspace, path: string) {
  const answer = await request(`${workspaceRoute(workspace)}/file?path=${encodeURIComponent(path)}`).catch(
    () => null,
  )
  const { content } = recordOf(answer)
  return typeof content === 'string' ? content : null
}

async function readMembers(request: CloudRequest, { businessId }: OrbCloudWorkspace): Promise<Fields[]> {
  const { scope, scope_id, members } = recordOf(
    await request(`/api/members?scope=business&scope_id=${encodeURIComponent(businessId)}`),
  )
  if (scope !== 'business' || scope_id !== businessId || !Array.isArray(members))
    throw new Error('Team identity is unavailable.')
  return listOf(members)
    .map(recordOf)
    .filter(row => row.member_type === 'ai' && row.scope === 'business')
}

const isRoutable = (row: Fields): boolean =>
  isUuid(row.runtime_agent_id) &&
  !row.workspace_missing &&
  /^[a-z\d][a-z\d_-]*$/.test(textOf(row.workspace_folder)) &&
  (!row.status || ['active', 'running', 'ready'].includes(textOf(row.status))) &&
  (!row.surface || row.surface === 'member') &&
  row.lifecycle !== 'archived'

const named = (row: Fields) => ({
  slug: textOf(row.workspace_folder),
  role: firstText(row, ['role', 'name', 'slug']),
  agentId: textOf(row.runtime_agent_id),
})
