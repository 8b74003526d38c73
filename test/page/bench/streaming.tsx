/**
 * Runs in a page: 500 messages, a composer, and an engine that streams 2,000 words a second. Answers which share of the
 * other rows was drawn again although they had not changed, and how long each key in the composer waited and took.
 */

import * as jsxRuntime from 'react/jsx-runtime'
import { createRoot } from 'react-dom/client'
import { ComposingProvider, createComposing, Input } from '../../../src/renderer/chat/composer'
import { ChatsProvider, createChats } from '../../../src/renderer/chat/model'
import { MessageRow, type MessageRowProps } from '../../../src/renderer/chat/thread/message/MessageRow'
import { ThreadView } from '../../../src/renderer/chat/thread/ThreadView'
import { storyBridge } from '../../../src/renderer/gallery/storyBridge'
import type { ChatEventEnvelope, Message, Thread } from '../../../src/types'
import '../../../src/renderer/look/theme.css'
import { AroundAChat } from './AroundAChat'
import '../../../src/renderer/chat/screen/chatScreen.css'

const MESSAGES = 500
const WORDS_A_SECOND = 2000
const WORDS_A_PARAGRAPH = 80
const SECONDS = 4
const KEY_EVERY_MS = 50

/** How often each message was drawn: whoever draws one makes a `MessageRow` for it. */
const drawn = new Map<string, number>()
const { default: runtime } = jsxRuntime as unknown as { default: { jsx: typeof jsxRuntime.jsx } }
const { jsx } = runtime
runtime.jsx = (type, props, key) => {
  if (type === MessageRow) {
    const { id } = (props as MessageRowProps).message
    drawn.set(id, (drawn.get(id) ?? 0) + 1)
  }
  return jsx(type, props, key)
}

async function measureStreaming() {
  const listeners = new Set<(event: ChatEventEnvelope) => void>()
  let requestId = ''
  const chats = createChats({
    bridge: storyBridge({
      onChatEvent(listen) {
        listeners.add(listen)
        return () => listeners.delete(listen)
      },
      startLocalChat: turn => {
        requestId = turn.requestId
      },
      loadThread: async () => savedChat(),
      saveThread: async thread => thread,
      keepChatDraft: async () => {},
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
  createRoot(page).render(
    <AroundAChat>
      <ChatsProvider value={chats}>
        <ComposingProvider value={createComposing({ bridge: storyBridge() })}>
          <div className="chat-screen">
            <ThreadView projectId="p" threadId="t" />
            <Input
              conversationKey="p:t"
              projectPath=""
              engine={{ backend: 'claude' }}
              onSend={async () => {}}
              run={{ startedAt: Date.now(), isStopping: false, onStop() {} }}
            />
          </div>
        </ComposingProvider>
      </ChatsProvider>
    </AroundAChat>,
  )
  await chats.loadThreadIntoWindow('p', 't')
  void chats.send('Go on', [], 'p', 't')
  await pause(500)
  const rows = document.querySelectorAll('[data-row]').length
  drawn.clear()

  const say = (content: string) => {
    for (const listen of listeners)
      listen({ type: 'data', requestId, data: { type: 'text_delta', index: 0, content } })
  }
  const keys: number[] = []
  const letGo = pressKeys(waited => keys.push(waited + type('a')))
  const begun = performance.now()
  let said = 0
  while (performance.now() - begun < SECONDS * 1000) {
    await pause(4)
    const due = ((performance.now() - begun) / 1000) * WORDS_A_SECOND
    for (; said < due; said++) say(said % WORDS_A_PARAGRAPH ? 'word ' : 'word.\n\n')
  }
  letGo()
  const reply = chats.replies.getState().t!.id
  const replyFrames = drawn.get(reply) ?? 0
  drawn.delete(reply)
  return { otherRows: (drawn.size / (rows - 1)) * 100, replyFrames, keys }
}
Object.assign(window, { measureStreaming })

/** From outside of the page's own thread, as a keyboard does. Tells how long each key waited until the page was free. */
function pressKeys(press: (waited: number) => void): () => void {
  const code = `setInterval(() => postMessage(performance.timeOrigin + performance.now()), ${KEY_EVERY_MS})`
  const keyboard = new Worker(URL.createObjectURL(new Blob([code])))
  keyboard.onmessage = ({ data }) => press(performance.timeOrigin + performance.now() - data)
  return () => keyboard.terminate()
}

/** How long the page is busy with a key. React has drawn the composer when the event is over. */
function type(letter: string): number {
  const composer = document.querySelector('textarea')!
  const begun = performance.now()
  const { set } = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!
  set!.call(composer, composer.value + letter)
  composer.dispatchEvent(new Event('input', { bubbles: true }))
  return performance.now() - begun
}

const savedChat = (): Thread => ({
  id: 't',
  projectId: 'p',
  title: 'Long chat',
  createdAt: 1,
  updatedAt: 1,
  messages: Array.from(
    { length: MESSAGES },
    (_, place): Message => ({
      id: `m${place}`,
      role: place % 2 ? 'assistant' : 'user',
      text: 'A message of some length. '.repeat(20),
      createdAt: 1,
    }),
  ),
})

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
