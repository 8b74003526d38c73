/**
 * Runs in a page: 500 messages, a composer, and an engine that streams 2,000 words a second. Answers how many rows were
 * drawn again although they had not changed, and how long each key in the composer kept the page busy.
 */
import { memo, useState } from 'react'
import { createRoot } from 'react-dom/client'
import type { ChatEventEnvelope, Message, Thread } from '../../../types'
import { ChatsProvider, createChats, useLatestMessage, useMessages } from '.'

const MESSAGES = 500
const WORDS_A_SECOND = 2000
const SECONDS = 4

const drawn = new Map<string, number>()

const Row = memo(({ threadId, message }: { threadId: string; message: Message }) => {
  const { id, text } = useLatestMessage(threadId, message)
  drawn.set(id, (drawn.get(id) ?? 0) + 1)
  return <p>{text}</p>
})

const Messages = () =>
  useMessages('t')?.map(message => <Row key={message.id} threadId="t" message={message} />)

function Composer() {
  const [text, setText] = useState('')
  return <textarea value={text} onChange={event => setText(event.target.value)} />
}

async function measureStreaming() {
  const listeners = new Set<(event: ChatEventEnvelope) => void>()
  let requestId = ''
  const chats = createChats({
    bridge: {
      onChatEvent(listen) {
        listeners.add(listen)
        return () => listeners.delete(listen)
      },
      startLocalChat: turn => {
        requestId = turn.requestId
      },
      loadThread: async () => savedChat(),
      saveThread: async thread => thread,
    },
    showChat: () => {},
    findProject: () => undefined,
    engineDefaults: () => ({ backend: 'claude' }),
  })
  createRoot(document.body.appendChild(document.createElement('main'))).render(
    <ChatsProvider value={chats}>
      <Messages />
      <Composer />
    </ChatsProvider>,
  )
  await chats.loadThreadIntoWindow('p', 't')
  void chats.send('Go on', [], 'p', 't')
  await pause(500)
  drawn.clear()

  const say = (content: string) => {
    for (const listen of listeners)
      listen({ type: 'data', requestId, data: { type: 'text_delta', index: 0, content } })
  }
  const keys: number[] = []
  const begun = performance.now()
  let said = 0
  while (performance.now() - begun < SECONDS * 1000) {
    await pause(4)
    for (const due = ((performance.now() - begun) / 1000) * WORDS_A_SECOND; said < due; said++) say('word ')
    if (said > keys.length * 100) keys.push(type('a'))
  }
  const reply = chats.replies.getState().t!.id
  const replyFrames = drawn.get(reply) ?? 0
  drawn.delete(reply)
  return { otherRows: drawn.size, replyFrames, keys }
}
Object.assign(window, { measureStreaming })

/** A key as the page gets it. React has drawn the composer when the event is over. */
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
  messages: Array.from({ length: MESSAGES }, (_, place) => ({
    id: `m${place}`,
    role: place % 2 ? 'assistant' : 'user',
    text: 'A message of some length. '.repeat(20),
    createdAt: 1,
  })),
})

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
