/** The main process's side of the bridge: answers, listeners and pushed events, typed from the table of members. */
import type { MessageEndpoint } from '../src/lib/security/ipcGuard'
import type { Page, PageMessage } from '../src/lib/security/pages'
import type { ChatEventEnvelope } from '../src/types'
import {
  type AnswerOf,
  channelOf,
  type EventValues,
  type Member,
  type OneWayMember,
  type PayloadOf,
  type RequestMember,
} from './kinds'
import { type MemberName, type Members, members } from './members'

type NamesOf<Kind extends Member['kind']> = {
  [Name in MemberName]: Members[Name]['kind'] extends Kind ? Name : never
}[MemberName]

export type RequestName = NamesOf<'request'>
export type OneWayName = NamesOf<'one-way'>
export type EventName = NamesOf<'event'>

export type Payload<Name extends MemberName> = PayloadOf<Members[Name]>
export type Answer<Name extends MemberName> = AnswerOf<Members[Name]>

export interface MainBridge {
  /** Answers a request. What the handler throws rejects the page's promise. */
  handle<Name extends RequestName>(
    name: Name,
    handler: (payload: Payload<Name>, message: PageMessage) => Answer<Name> | Promise<Answer<Name>>,
  ): void
  /** Takes a message that gets no answer. */
  listen<Name extends OneWayName>(
    name: Name,
    handler: (payload: Payload<Name>, message: PageMessage) => unknown,
  ): void
  /** Tells one page, or several, of an event. Pages that have gone are left out. */
  push<Name extends EventName>(
    pages: Page | Iterable<Page>,
    name: Name,
    ...payload: EventValues<Payload<Name>>
  ): void
  /**
   * Registers every member that nobody answers, so that a page is told at once instead of waiting. Comes after the
   * last feature. `tellChat` refuses turns that no engine can take, and gives their chats back.
   */
  answerTheRest(tellChat?: (page: Page, event: ChatEventEnvelope) => unknown): void
}

export function createMainBridge(ipcMain: Pick<MessageEndpoint, 'handle' | 'on'>): MainBridge {
  const answeredBy = new Map<string, string>()

  function claimChannel(name: MemberName): string {
    const channel = channelOf(name, members[name])
    const other = answeredBy.get(channel)
    if (other) throw new Error(`"${name}" can't be registered: "${other}" already answers on ${channel}.`)
    answeredBy.set(channel, name)
    return channel
  }

  /** The listener's answer goes back to the endpoint: who wraps a listener waits for it. */
  const listener =
    (member: RequestMember | OneWayMember, handler: (payload: never, message: PageMessage) => unknown) =>
    (message: PageMessage, ...values: unknown[]) =>
      handler((member.isPair ? values : values[0]) as never, message)

  function push(pages: Page | Iterable<Page>, name: EventName, ...payload: unknown[]) {
    const channel = channelOf(name, members[name])
    for (const page of Symbol.iterator in pages ? pages : [pages]) {
      if (!page.isDestroyed()) page.send(channel, ...payload)
    }
  }

  return {
    handle: (name, handler) => void ipcMain.handle(claimChannel(name), listener(members[name], handler)),
    listen: (name, handler) => void ipcMain.on(claimChannel(name), listener(members[name], handler)),
    push,
    answerTheRest(tellChat = (page, event) => push(page, 'onChatEvent', event)) {
      for (const name of Object.keys(members) as MemberName[]) {
        const member: Member = members[name]
        if (member.kind === 'event' || answeredBy.has(channelOf(name, member))) continue
        if (member.kind === 'request') {
          ipcMain.handle(claimChannel(name), async () => {
            throw new Error(`"${name}" isn't available in this version of Nuvro.`)
          })
        } else if (member.startsChat) {
          ipcMain.on(claimChannel(name), ({ sender }, start) => tellChat(sender, unavailable(start)))
        }
      }
    },
  }
}

/** Ends a turn that no engine can take. */
function unavailable(start: unknown): ChatEventEnvelope {
  const { requestId, threadId } = start as { requestId: string; threadId?: string }
  return {
    requestId,
    threadId,
    type: 'error',
    error: "This engine isn't available in this version of Nuvro.",
  }
}
