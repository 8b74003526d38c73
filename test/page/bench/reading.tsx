/**
 * Runs in a page: a chat of 5,000 messages is opened and read upwards. Answers how long it took until the last messages
 * stood there, how long each frame of scrolling took, and how far text that was being read ever jumped.
 */
import { createRoot } from 'react-dom/client'
import type { Message } from '../../../src/types'
import '../../../src/renderer/look/theme.css'
import { ChatsProvider, createChats } from '../../../src/renderer/chat/model'
import { ThreadView } from '../../../src/renderer/chat/thread/ThreadView'
import { storyBridge } from '../../../src/renderer/gallery/storyBridge'
import { AroundAChat } from './AroundAChat'

const MESSAGES = 5000
const FRAMES = 240
const PIXELS_A_FRAME = 120

async function measureReading() {
  const chats = createChats({
    bridge: storyBridge({
      loadThread: async (projectId, id) => ({
        id,
        projectId,
        title: 'Long chat',
        createdAt: 1,
        updatedAt: 1,
        messages: savedMessages(),
      }),
    }),
    showChat: () => {},
    findProject: () => undefined,
    givenNameOf: () => undefined,
    moveGivenName: () => {},
    engineDefaults: () => ({ backend: 'claude' }),
    fitToModel: engine => engine,
    hooks: () => [],
  })
  const page = document.body.appendChild(document.createElement('main'))
  page.style.cssText = 'display: flex; height: 100vh'
  const begun = performance.now()
  createRoot(page).render(
    <AroundAChat>
      <ChatsProvider value={chats}>
        <ThreadView projectId="p" threadId="t" />
      </ChatsProvider>
    </AroundAChat>,
  )
  while (!document.querySelector('.chat-markdown')) await nextFrame()
  // Drawn, and painted.
  await nextFrame()
  await nextFrame()
  const opened = performance.now() - begun

  const scroller = document.querySelector('[role="log"]')!
  const frames: number[] = []
  let jumped = 0
  for (let frame = 0; frame < FRAMES; frame++) {
    const seen = new Map(seenRows(scroller))
    const start = performance.now()
    scroller.scrollTop -= PIXELS_A_FRAME
    await nextFrame()
    await nextFrame()
    frames.push((performance.now() - start) / 2)
    for (const [row, top] of seenRows(scroller)) {
      const before = seen.get(row)
      if (before !== undefined) jumped = Math.max(jumped, Math.abs(top - before - PIXELS_A_FRAME))
    }
  }
  return { opened, frames, jumped }
}

Object.assign(window, { measureReading })

const seenRows = (scroller: Element): [row: Element, top: number][] =>
  Array.from(scroller.querySelectorAll('[data-row]'), row => [row, row.getBoundingClientRect().top])

const nextFrame = () => new Promise(requestAnimationFrame)

/** Of all lengths, so that no guess of a row's height is right. */
const savedMessages = (): Message[] =>
  Array.from({ length: MESSAGES }, (_, place) => ({
    id: `m${place}`,
    role: place % 2 ? 'assistant' : 'user',
    text: 'A message with **some** words in it. '.repeat(1 + ((place * 7919) % 30)),
    createdAt: 1,
  }))
