import { expect, test } from 'vitest'
import type { Project, ThreadSummary } from '../../../types'
import { createProjects } from '../../projects/projects'
import { createNavigation, nowhere } from '../navigation/navigation'
import { createTabs } from '../tabs/tabs'
import { createListActions } from './listActions'

const project = (id: string): Project => ({ id, name: id, kind: 'local', addedAt: 1 })
const chat = (id: string): ThreadSummary => ({ id, projectId: 'site', title: id, createdAt: 1, updatedAt: 1 })

async function windowOn(threadId: string) {
  let listed = [project('site'), project('book')]
  const bridge = {
    listProjects: async () => listed,
    addProject: async () => null,
    removeProject: async (gone: string) => {
      listed = listed.filter(({ id }) => id !== gone)
      return true
    },
    renameProject: async () => true,
    reorderProjects: async () => listed,
    getWindowChatTabs: async () => null,
    saveWindowChatTabs: async () => true,
    openInFinder: async () => true,
    archiveThread: async () => true,
    deleteThread: async () => true,
  }
  const projects = createProjects(bridge)
  await projects.load()
  const navigation = createNavigation({ ...nowhere, projectId: 'site', threadId: 'first' })
  const tabs = createTabs({ bridge, navigation, panels: [], isRunning: () => false })
  navigation.go({ threadId })
  const actions = createListActions({
    bridge,
    projects,
    navigation,
    tabs,
    chats: { loadThreads: async () => {}, forget() {}, stopThread() {}, takeBack: async () => {} },
  })
  const places = () => {
    const { back, place } = navigation.state.getState()
    return [...back, place].map(({ projectId, threadId }) => `${projectId}:${threadId}`)
  }
  return { ...actions, bridge, places }
}

test('a window leaves a chat that is deleted, and nothing leads back to it', async () => {
  const { deleteChat, places } = await windowOn('second')
  await deleteChat(chat('second'))
  expect(places()).toEqual(['site:first'])
  await deleteChat(chat('first'))
  expect(places()).toEqual(['site:'])
})

test('an archived chat can be gone back to', async () => {
  const { archiveChat, places } = await windowOn('second')
  await archiveChat(chat('second'), true)
  expect(places()).toEqual(['site:first', 'site:second', 'site:first'])
})

test('an earlier conversation of a desk comes back in the desk, not as a chat of its own', async () => {
  const { archiveChat, places } = await windowOn('kept')
  await archiveChat({ ...chat('kept'), archivedAt: 1, nuvroContext: { keptFromDesk: 'desk' } }, false)
  expect(places()).toEqual(['site:first', 'site:desk'])
})

test('a window whose project is removed goes to the next one', async () => {
  const { removeProject, places } = await windowOn('second')
  await removeProject(project('site'))
  expect(places()).toEqual(['book:'])

  const beside = await windowOn('second')
  await beside.bridge.removeProject('site')
  await beside.followProjects()
  expect(beside.places()).toEqual(['book:'])
})
