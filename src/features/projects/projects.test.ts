import { existsSync, mkdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { noFileAccessNeighbours, noProjectsNeighbours } from '../../../test/support/neighbours'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../../lib/base/files/fileQueue'
import { createProjectList } from '../../lib/projects/projectList'
import { createProjectPaths } from '../../lib/projects/projectPaths'
import { createPersonalCloudProject } from '../../lib/projects/projectRows'
import { createProjects } from '../../lib/projects/projects'
import { createProjectSetup } from '../../lib/projects/setup/projectSetup'
import { createApprovedPaths } from '../../lib/security/approvedPaths'
import { createFileAccess } from '../../lib/security/fileAccess/fileAccess'
import { createFolderDialogs } from '../../lib/security/fileAccess/folderDialogs'
import type { Project } from '../../types'
import { projectsFeature } from './projects'

/** A window that asks about projects, and everything behind it. A second one with the same home is a later run. */
function workbench(home = temporaryFolder()) {
  const { bridge, page, tarquen } = fakeBridge()
  // No command-line tool: projects get the fixed skeleton.
  const env: NodeJS.ProcessEnv = { TARQUEN_NUVRO_BIN: join(home, 'no-tool') }
  const dataFolder = join(home, '.tarquen')
  const userDataFolder = join(home, 'app-data')
  const settings = { nuvroCliCheckout: '', workspaceFolder: '' }
  const neighbours = {
    ...noProjectsNeighbours,
    feed: { setupNew: vi.fn(async () => {}) },
    runningWork: { ...noProjectsNeighbours.runningWork },
  }
  const files = createFileQueue()
  const [trustFolder, forgetRefusal] = [vi.fn(async () => {}), vi.fn(async () => {})]
  const forgetTrust = vi.fn(async () => {})
  const approved = createApprovedPaths({ userDataFolder })
  const projectList = createProjectList({ dataFolder, ...files, neighbours, whoIsIn: async () => '' })
  const projectPaths = createProjectPaths({ ...projectList, neighbours })
  const fileAccess = createFileAccess({
    platform: 'linux',
    home,
    env,
    approved,
    neighbours: { ...noFileAccessNeighbours, projects: { ...projectList, ...projectPaths } },
  })
  const setup = createProjectSetup({
    home,
    env,
    settings,
    version: '1.2.3',
    nuvroCli: {
      nuvroCliBin: () => 'nuvro',
      agentPathEnv: () => env,
      spawnNuvroCliAsync: () => Promise.reject(new Error('There is no tool here.')),
    },
  })
  const projects = createProjects({
    home,
    dataFolder,
    userDataFolder,
    platform: 'linux',
    ensureTarquenDirAsync: async () => dataFolder,
    ...files,
    projectList,
    projectPaths,
    approved,
    trustFolder,
    forgetTrust,
    fileAccess,
    setup,
    permissionMoment: { readFilePermissionMomentState: async () => null },
    sendChatEvent: () => false,
    logTelemetry: () => {},
    writeLaunchTrace: () => {},
    neighbours,
  })
  const dialog = {
    showOpenDialog: vi.fn(async () => ({ canceled: true, filePaths: [] as string[] })),
    showSaveDialog: vi.fn(async () => ({ canceled: true, filePath: '' })),
    showMessageBox: vi.fn(async () => ({ response: 0 })),
  }
  const isTrustedSender = () => true
  const openPath = vi.fn(async () => '')
  const { worldWindowBindings } = projectsFeature({
    bridge,
    env,
    home,
    platform: 'linux',
    projects,
    setup,
    approved,
    forgetRefusal,
    fileAccess,
    folderDialogs: createFolderDialogs({ home, platform: 'linux', settings, ...projectList }),
    dialog,
    windows: () => [{ webContents: page, isDestroyed: () => false }],
    openPath,
    isTrustedSender,
    logTelemetry: () => {},
    neighbours,
  })

  /** The person picks the folder in the system's own dialog. */
  function pick(folder: string) {
    dialog.showOpenDialog.mockResolvedValueOnce({ canceled: false, filePaths: [folder] })
    return tarquen.addProject()
  }
  return {
    ...{ home, tarquen, page, projects, approved, forgetTrust, neighbours, dialog, openPath, pick },
    worldWindowBindings,
  }
}

function folderIn(parent: string, name: string): string {
  const folder = join(parent, name)
  mkdirSync(folder, { recursive: true })
  return folder
}

test('a folder that is picked again, through a link or not, stays the same project and moves to the top', async () => {
  const { home, tarquen, neighbours, dialog, pick } = workbench()
  const [site, shop, link] = [folderIn(home, 'site'), folderIn(home, 'shop'), join(home, 'link')] as const
  symlinkSync(site, link)
  expect(await tarquen.addProject()).toBeNull()

  const first = await pick(site)
  expect(first).toMatchObject({ kind: 'local', path: site, name: 'site' })
  expect(first!.id).toMatch(/^p_[a-z\d]+_[a-z\d]{5}$/)
  expect(existsSync(join(site, 'nuvro/nuvro.md'))).toBe(true)
  await pick(shop)
  expect(dialog.showOpenDialog).toHaveBeenLastCalledWith(
    expect.anything(),
    expect.objectContaining({ title: 'Add project', defaultPath: site }),
  )
  expect(await pick(link)).toEqual({ ...first, path: link })
  expect((await tarquen.listProjects()).map(({ path }) => path)).toEqual([link, shop])
  expect(neighbours.feed.setupNew.mock.calls).toEqual([[site], [shop]])
})

test('a page adds and opens only what the person has given', async () => {
  const { home, tarquen, openPath, pick } = workbench()
  const site = folderIn(home, 'site')
  const refusal = { ok: false, error: 'path not approved' }
  expect(await tarquen.upsertLocalProject(site)).toEqual(refusal)
  expect(await tarquen.upsertLocalProject(7 as unknown as string)).toEqual(refusal)
  expect(await tarquen.openInFinder(site)).toBe(false)
  expect(await tarquen.listProjects()).toEqual([])

  const project = await pick(site)
  expect(await tarquen.upsertLocalProject(site)).toEqual(project)
  expect(await tarquen.openInFinder(site)).toBe(true)
  expect(openPath.mock.calls).toEqual([[site]])
})

test.each([
  ['nobody else', false],
  ['another project in it', true],
  ['the person, for good', true],
])('a removed project leaves its folder open when it is held by %s', async (holder, staysOpen) => {
  const { home, tarquen, projects, pick } = workbench()
  const [site, link] = [folderIn(home, 'site'), join(home, 'link')] as const
  symlinkSync(site, link)
  const project = await pick(link)
  if (holder === 'another project in it') {
    const other = { ...createPersonalCloudProject('Twin', 1), path: site }
    await projects.writeProjects(list => [...list, other])
  }
  if (holder === 'the person, for good') await tarquen.folderAccessGrant(site, 'drop')

  expect(await tarquen.removeProject('')).toBe(false)
  expect(await tarquen.removeProject('p_unknown')).toBe(true)
  expect(await tarquen.upsertLocalProject(site)).toMatchObject({ id: project!.id })
  expect(await tarquen.removeProject(project!.id)).toBe(true)
  expect(await tarquen.upsertLocalProject(site)).toMatchObject(
    staysOpen ? { path: site } : { error: 'path not approved' },
  )
})

test('a folder that is added again is the project that it was, with its chats, but is trusted anew', async () => {
  const { home, tarquen, forgetTrust, pick } = workbench()
  const site = folderIn(home, 'site')
  const { id } = (await pick(site))!
  await tarquen.removeProject(id)
  expect(forgetTrust).toHaveBeenCalledExactlyOnceWith(site)
  expect((await pick(folderIn(home, 'shop')))!.id).not.toBe(id)
  expect(await pick(site)).toMatchObject({ id, path: site })
})

test('a project leaves the list only once its team’s work has ended', async () => {
  const { home, tarquen, neighbours, pick } = workbench()
  const { id } = (await pick(folderIn(home, 'site')))!
  const ids = async () => (await tarquen.listProjects()).map(project => project.id)
  const end = vi.fn(async () => expect(await ids()).toEqual([id]))
  neighbours.runningWork.of = async project => (project.id === id ? [{ what: 'Basil’s work', end }] : [])
  expect(await tarquen.listProjectWork(id)).toEqual(['Basil’s work'])

  end.mockRejectedValueOnce(new Error('Background work is still stopping.'))
  await expect(tarquen.removeProject(id)).rejects.toThrow('still stopping')
  expect(await ids()).toEqual([id])
  await tarquen.removeProject(id)
  expect([await ids(), end.mock.calls.length]).toEqual([[], 2])
})

test('access given for good outlives the run, and is taken back with everything below', async () => {
  const first = workbench()
  const { home } = first
  const [shop, site] = [folderIn(home, 'shop'), folderIn(home, 'site')] as const
  const grant = (path: string, via: 'drop' | 'pick') => first.tarquen.folderAccessGrant(path, via)
  expect(await grant(shop, 'drop')).toEqual({ ok: false, error: 'path not approved' })
  await first.pick(shop)
  await first.pick(site)
  const { grants } = await grant(shop, 'drop')
  const together = await Promise.all([grant(shop, 'pick'), grant(site, 'drop')])
  expect(together).toMatchObject([{ ok: true, fullDiskAccess: 'not_granted' }, { ok: true }])
  expect((await first.tarquen.folderAccessList()).grants).toEqual([
    { ...grants![0], via: 'pick' },
    { path: site, name: 'site', via: 'drop', grantedAt: expect.any(String) },
  ])

  const [inside, outside] = [join(site, 'plan.md'), join(home, 'plan.md')]
  const selectedFiles = join(folderIn(home, 'app-data'), 'selected-files.json')
  writeFileSync(selectedFiles, JSON.stringify([inside, outside]))
  const { tarquen, projects, approved } = workbench(home)
  await projects.folderAccess.grantAllFolderAccessRoots()
  expect([...approved.sessionApprovedReadRoots]).toEqual([shop, site])
  expect(await tarquen.folderAccessRevoke(site)).toMatchObject({ ok: true, grants: [{ path: shop }] })
  expect([...approved.sessionApprovedReadRoots]).toEqual([shop])
  expect(readFileSync(selectedFiles, 'utf8')).toBe(JSON.stringify([outside]))
})

test.each([
  ['', 'no path given'],
  ['notes.txt', 'not a folder'],
  ['nowhere', 'ENOENT'],
])('access to "%s" can not be given: %s', async (name, error) => {
  const { home, tarquen } = workbench()
  writeFileSync(join(home, 'notes.txt'), '')
  const answer = await tarquen.folderAccessGrant(name && join(home, name), 'pick')
  expect(answer).toMatchObject({ ok: false, error: expect.stringContaining(error) })
})

test('a suggested folder is added when the person allows it and it is still the same', async () => {
  const { home, tarquen, neighbours, dialog } = workbench()
  const [site, link, other] = [folderIn(home, 'site'), join(home, 'link'), folderIn(home, 'other')] as const
  symlinkSync(other, link)
  const notSuggested = { ok: false, error: 'That folder was not suggested. Search for it again.' }
  expect(await tarquen.addSuggestedFolder(site)).toEqual(notSuggested)
  neighbours.folderSearch = { suggested: path => path, shouldSkipPath: path => path === other }
  for (const path of [link, other, folderIn(home, '.ssh')]) {
    expect(await tarquen.addSuggestedFolder(path)).toEqual(notSuggested)
  }
  expect(dialog.showMessageBox).not.toHaveBeenCalled()

  dialog.showMessageBox.mockResolvedValueOnce({ response: 1 })
  expect(await tarquen.addSuggestedFolder(site)).toMatchObject({
    canceled: true,
    error: 'Folder access was not approved.',
  })
  dialog.showMessageBox.mockImplementationOnce(async () => {
    renameSync(site, `${site}-moved`)
    symlinkSync(`${site}-moved`, site)
    return { response: 0 }
  })
  expect(await tarquen.addSuggestedFolder(site)).toEqual({
    ok: false,
    error: 'That folder changed before approval. Search for it again.',
  })
  expect(await tarquen.listProjects()).toEqual([])
  expect(await tarquen.addSuggestedFolder(`${site}-moved`)).toMatchObject({
    ok: true,
    project: { path: `${site}-moved` },
  })
})

test('a new project gets its folder where the person wants it, and never takes one that is there', async () => {
  const { home, tarquen, dialog } = workbench()
  expect(await tarquen.createLocalProjectWithNuvro({ name: 'Wine/Shop' })).toEqual({
    ok: false,
    status: 'canceled',
  })
  expect(dialog.showSaveDialog).toHaveBeenCalledWith(expect.anything(), {
    title: 'Create Nuvro project',
    buttonLabel: 'Create project',
    defaultPath: join(home, 'Wine Shop'),
  })
  const filePath = join(home, 'shop')
  dialog.showSaveDialog.mockResolvedValue({ canceled: false, filePath })
  const created = await tarquen.createLocalProjectWithNuvro({})
  expect(created).toMatchObject({ ok: true, project: { path: filePath }, setup: { status: 'present' } })
  expect(await tarquen.getProjectNuvroSetup(filePath)).toMatchObject({ ok: true, status: 'present' })
  expect(await tarquen.getProjectNuvroSetup(home)).toMatchObject({ error: 'project is not registered' })
  expect(await tarquen.createLocalProjectWithNuvro({})).toMatchObject({
    ok: false,
    status: 'exists',
    error: 'project directory already exists',
  })
})

test('the project that everybody gets is told as missing, then set up, then present', async () => {
  const { home, tarquen } = workbench()
  const projectPath = join(home, 'dovuvuru')
  const missing = { ok: true, status: 'missing', exists: false, projectPath, project: null, setup: null }
  expect(await tarquen.getDovuvuruStatus()).toEqual(missing)
  const { project } = await tarquen.setupDovuvuru()
  expect(await tarquen.getDovuvuruStatus()).toMatchObject({ status: 'present', exists: true, project })
  expect(await tarquen.setupDovuvuru()).toMatchObject({ ok: true, status: 'present', project })
})

test('a personal cloud project gets a home for its team, a business never does', async () => {
  const { home, projects } = workbench()
  const personal = createPersonalCloudProject('Garden', 1)
  const business: Project = { ...createPersonalCloudProject('Shop', 1), businessId: 'acme' }
  await projects.writeProjects(() => [personal, business])
  const teamHome = join(home, '.tarquen/workspaces', personal.id)
  const asked = { projectId: personal.id }
  expect(await projects.memberProjectRootAsync(asked)).toBe(teamHome)
  expect(await projects.memberProjectRootAsync(asked)).toBe(teamHome)
  expect(existsSync(join(teamHome, 'nuvro/team'))).toBe(true)
  expect(await projects.memberProjectRootAsync({ projectId: business.id })).toBeNull()
  expect(await projects.memberProjectRootAsync({ ...asked, projectPath: home })).toBeNull()
  expect(await projects.readProjectsAsync()).toEqual([{ ...personal, path: teamHome }, business])
})

test('a window uses Google for the project that it went to last', async () => {
  const { tarquen, page, neighbours, worldWindowBindings } = workbench()
  const answers: (() => void)[] = []
  neighbours.google = {
    bind: (_page, projectId) =>
      new Promise(resolve => answers.push(() => resolve({ ok: true, projectId, session: 'ada' }))),
  }
  const asked = [tarquen.setActiveGoogleProject('site'), tarquen.setActiveGoogleProject('shop')]
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  for (const answer of answers.reverse()) answer()
  expect(await Promise.all(asked)).toEqual([
    { ok: true, projectId: 'site' },
    { ok: true, projectId: 'shop' },
  ])
  expect(worldWindowBindings.get(page.id)).toEqual({ projectId: 'shop', generation: 2, session: 'ada' })
})
