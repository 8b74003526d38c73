import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import type { ProjectTeamMember } from '../../types'
import type { MainConfig } from '../account/configuration'
import { createProjectTeam, type MemberReaders } from './projectTeam'

const ada = { slug: 'ada' } as ProjectTeamMember

function team(config: Partial<MainConfig>, readers: Partial<MemberReaders>) {
  const apiJsonCached = vi.fn(async () => ({ members: [ada] }))
  const needs = { apiJsonCached, getConfigPayloadAsync: async () => config as MainConfig }
  return { ...createProjectTeam({ ...needs, readers: readers as MemberReaders }), apiJsonCached }
}

test('a team is told with what each member does, also in a project without tasks', async () => {
  const project = temporaryFolder()
  const { listLocalProjectTeam } = team(
    {},
    {
      readLatestTuskelMemberEvents: async () => new Map(),
      memberDashboardTasks: () => new Map(),
      projectMemberLoopStatus: async (...args) => args as never,
      projectMemberAlwaysOnStatus: async (_project, slug) => slug as never,
      readLocalProjectTeam: async (_project, { loopStatusForSlug, alwaysOnForSlug }) => [
        { ...ada, loopStatus: await loopStatusForSlug('ada'), alwaysOn: (await alwaysOnForSlug('ada'))! },
      ],
    },
  )
  expect(await listLocalProjectTeam(project)).toEqual([
    {
      slug: 'ada',
      alwaysOn: 'ada',
      loopStatus: [project, 'ada', new Map(), new Map()],
    },
  ])
})

test("the backend is asked for the members of the project's business, once somebody is signed in", async () => {
  const readers: Partial<MemberReaders> = {
    getProjectMemberScope: async () => ({ scope: 'business', scopeId: 'acme & co' }),
    mapBackendMembersPayload: answer => (answer as { members: ProjectTeamMember[] }).members,
  }
  const signedOut = team({ authToken: '', backendUrl: 'http://localhost' }, readers)
  expect(await signedOut.listBackendProjectTeam('/site')).toEqual({ team: [], error: 'signed out' })
  expect(signedOut.apiJsonCached).not.toHaveBeenCalled()

  const signedIn = team({ authToken: 'token', backendUrl: 'http://localhost' }, readers)
  expect(await signedIn.listBackendProjectTeam('/site')).toEqual({ team: [ada], error: '' })
  expect(signedIn.apiJsonCached).toHaveBeenCalledWith(
    'http://localhost',
    '/api/members?scope=business&scope_id=acme+%26+co',
    expect.objectContaining({ token: 'token' }),
    { ttlMs: 20_000 },
  )
})
