import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { MINUTE_MS } from '../../lib/base/durations'
import { createShownChats } from '../../lib/chat/ownership/shownChats'
import { createChatAttention } from '../../lib/threads/chatAttention'
import type { ThreadSummary, TurnDone } from '../../types'
import { notificationsFeature } from './notifications'
import { turnDoneFeature } from './turnDone'

function setUp() {
  const { bridge, page, tarquen } = fakeBridge()
  const desktop = { isFocused: false, badge: '', banners: new Set<Notification>() }
  class Notification {
    static isSupported = () => true
    events = new EventEmitter()
    on = (event: string, listener: () => void) => this.events.on(event, listener)
    show = () => void desktop.banners.add(this)
    close = () => void desktop.banners.delete(this)
  }
  const window = {
    webContents: page,
    isFocused: () => desktop.isFocused,
    isVisible: () => true,
    isMinimized: () => false,
    restore() {},
    show() {},
    focus() {
      desktop.isFocused = true
      windowFocused(page.id)
    },
  }
  const [attention, shownChats, bounceDock] = [createChatAttention(), createShownChats(), vi.fn()]
  const shared = { bridge, Notification, mainAppWindows: () => [window], logTelemetry: vi.fn() }
  const journalPath = join(temporaryFolder(), 'notifications.jsonl')
  const center = notificationsFeature({
    ...shared,
    journalPath,
    attention,
    setBadge: badge => Object.assign(desktop, { badge }),
  })
  const othersProjectIds = async () => ['theirs']
  const nameOfMember = async (_: string, slug: string) => ({ 'teammate-1': 'Анна' })[slug] ?? slug
  const { windowFocused } = turnDoneFeature({
    ...{ ...shared, center, shownChats, bounceDock },
    ...{ othersProjectIds, nameOfMember },
  })
  const finish = (threadId: string, more?: Partial<TurnDone>) =>
    tarquen.notifyTurnDone({ projectId: 'p', threadId, threadTitle: threadId, status: 'done', ...more })
  async function titles() {
    await center.markReadWhere(() => [])
    return center.unread().map(({ title }) => title)
  }
  return { tarquen, id: page.id, desktop, window, attention, shownChats, bounceDock, center, finish, titles }
}

test('a chat counts as seen only in a focused window that has it on its screen', async () => {
  const { id, window, shownChats, center, finish, titles } = setUp()
  shownChats.show(id, 'main')
  shownChats.show(id, 'beside', 'split')
  shownChats.screen(id, false)
  for (const chat of ['main', 'beside', 'elsewhere']) await finish(chat)
  await finish('of whoever was signed in before', { projectId: 'theirs' })
  await center.emit({ title: 'Of no chat' })
  window.focus()
  expect(await titles()).toEqual(['main finished', 'elsewhere finished'])
  expect(await finish('beside')).toEqual({ shown: false, reason: 'focused' })
  shownChats.screen(id, true)
  expect(await titles()).toEqual(['elsewhere finished'])
  shownChats.show(id, 'elsewhere')
  expect(await titles()).toEqual([])
})

test('a chat has one banner and counts once on the icon, and its banner leads to it', async () => {
  const { tarquen, id, desktop, attention, shownChats, bounceDock, center, finish, titles } = setUp()
  await finish('Plan')
  await finish('Plan')
  expect([await titles(), desktop.banners.size, desktop.badge]).toEqual([['Plan finished ×2'], 1, '1'])
  expect(bounceDock).not.toHaveBeenCalled()
  await finish('Plan', { status: 'needs', needsUserReason: 'Which bed?' })
  expect(bounceDock).toHaveBeenCalledOnce()
  expect([await titles(), desktop.banners.size, desktop.badge]).toEqual([['Plan needs you'], 1, '1'])
  await finish('Plan')
  expect(center.unread()).toMatchObject([{ title: 'Plan needs you ×2', body: 'Which bed?' }])
  attention.noteSummaries(
    'p',
    ['Plan', 'Other'].map(id => ({ id, lastTurn: 'failed' }) as ThreadSummary),
  )
  expect(desktop.badge).toBe('2')
  attention.noteSummaries('p', [])

  tarquen.onNotificationAction(({ threadId }) => shownChats.show(id, threadId!))
  for (const banner of desktop.banners) banner.events.emit('click')
  expect([await titles(), desktop.banners.size, desktop.badge]).toEqual([[], 0, ''])
})

test('a finished chat that needs the person now tells only that, also later and after many notices in an hour', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { center, finish } = setUp()
  for (let chat = 1; chat <= 20; chat++) await finish(`Chat ${chat}`)
  vi.setSystemTime(Date.now() + 6 * MINUTE_MS)
  await finish('Chat 20', { status: 'needs' })
  expect(center.unread().slice(19)).toMatchObject([
    { title: 'Chat 20 needs you', action: { threadId: 'Chat 20' } },
  ])
})

test('a reply that finishes long after the chat has asked something is told in words of its own', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { center, finish } = setUp()
  await finish('Plan', { status: 'needs', needsUserReason: 'Which bed?' })
  vi.setSystemTime(Date.now() + 6 * MINUTE_MS)
  await finish('Plan', { replyText: 'Watered.' })
  expect(center.unread().map(({ body }) => body)).toEqual(['Which bed?', 'Watered.'])
})

test.each<[Partial<TurnDone>, string[]]>([
  [{ stopped: true }, []],
  [{ background: true }, []],
  [{ threadTitle: 'New chat', replyText: '```\ncode\n```' }, ['Nuvro finished', 'The reply is ready.']],
  [{ memberName: ' bo', status: 'needs' }, ['Bo needs you', 'Open Nuvro to answer.']],
  [{ teamMember: 'teammate-1' }, ['Анна finished', 'The reply is ready.']],
  [{ status: 'needs', needsUserReason: 'Which?', replyText: 'No' }, ['t needs you', 'Which?']],
  [{ replyText: '# **Done**\n- see [`a.ts`](x) ![p](y)\nOPTIONS: ["Go"]' }, ['t finished', 'Done see a.ts']],
  [{ replyText: 'sixchar '.repeat(30) }, ['t finished', `${'sixchar '.repeat(17).trim()}…`]],
])('the words for %o', async (turn, words) => {
  const { tarquen, finish } = setUp()
  await finish('t', turn)
  expect((await tarquen.listNotifications()).flatMap(({ title, body }) => [title, body])).toEqual(words)
})
