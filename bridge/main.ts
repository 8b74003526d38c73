/**
 * The main process's side of the bridge: request handlers, listeners and pushed events, with types from the table of
 * members.
 */
import { refuse } from '../src/lib/base/answers'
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
import { personalActs } from './personalActs'

type NamesOf<Kind extends Member['kind']> = {
  [Name in MemberName]: Members[Name]['kind'] extends Kind ? Name : never
}[MemberName]

export type RequestName = NamesOf<'request'>
export type OneWayName = NamesOf<'one-way'>
export type EventName = NamesOf<'event'>

export type Payload<Name extends MemberName> = PayloadOf<Members[Name]>
export type Answer<Name extends MemberName> = AnswerOf<Members[Name]>

export interface MainBridge {
  /** Sets the handler for a request. If it throws, the page's promise is rejected. */
  handle<Name extends RequestName>(
    name: Name,
    handler: (payload: Payload<Name>, message: PageMessage) => Answer<Name> | Promise<Answer<Name>>,
  ): void
  /** Sets the handler for a message without an answer. */
  listen<Name extends OneWayName>(
    name: Name,
    handler: (payload: Payload<Name>, message: PageMessage) => unknown,
  ): void
  /** Sends an event to one or several pages. Pages that have closed are left out. */
  push<Name extends EventName>(
    pages: Page | Iterable<Page>,
    name: Name,
    ...payload: EventValues<Payload<Name>>
  ): void
  /**
   * Registers the members of the late areas, so that all are guarded from the start. Their messages wait until those
   * areas are loaded. If an area has failed to start, the page gets an error instead of waiting in vain.
   */
  awaitLateAreas(late: LateAreas): void
}

export interface LateAreas {
  load: () => Promise<unknown>
  /** Sends a page the event that ends a turn whose engine has failed to start, so that its chat can be used again. */
  tellChat: (page: Page, event: ChatEventEnvelope) => unknown
}

const FAILED_TO_START = 'This part of Nuvro did not start. Restart Nuvro and try again.'
const ACCOUNT_CHANGED = 'The signed-in account changed.'

type Listener = (message: PageMessage, ...values: unknown[]) => unknown

/** `showsAnother`: whether the page still shows somebody else than is signed in. */
export function createMainBridge(
  ipcMain: Pick<MessageEndpoint, 'handle' | 'on'>,
  showsAnother = async (_page: Page) => false,
): MainBridge {
  const answeredBy = new Map<string, { name: MemberName; listener: Listener }>()
  const registered = new Set<string>()

  function answer(
    name: RequestName | OneWayName,
    handler: (payload: never, message: PageMessage) => unknown,
  ) {
    const member: RequestMember | OneWayMember = members[name]
    const channel = channelOf(name, member)
    const other = answeredBy.get(channel)?.name
    if (other) throw new Error(`"${name}" can't be registered: "${other}" already answers on ${channel}.`)
    // The handler's result is returned, because code that wraps a listener waits for it.
    const work: Listener = (message, ...values) =>
      handler((member.isPair ? values : values[0]) as never, message)
    const listener = personalActs.has(name) ? inOwnName(member, work) : work
    answeredBy.set(channel, { name, listener })
    register(channel, member, listener)
  }

  const inOwnName =
    ({ startsChat }: RequestMember | OneWayMember, work: Listener): Listener =>
    async (message, ...values) => {
      if (!(await showsAnother(message.sender))) return work(message, ...values)
      push(message.sender, 'onAccountChanged')
      // The chat shows why its turn didn't start.
      if (startsChat) throw new Error(ACCOUNT_CHANGED)
      // The feed reads the message. Without a status, a customer's email would count as perhaps sent.
      return { ...refuse(ACCOUNT_CHANGED), message: ACCOUNT_CHANGED, status: 409 }
    }

  function register(channel: string, { kind }: RequestMember | OneWayMember, listener: Listener) {
    if (registered.has(channel)) return
    registered.add(channel)
    ipcMain[kind === 'request' ? 'handle' : 'on'](channel, listener)
  }

  function push(pages: Page | Iterable<Page>, name: EventName, ...payload: unknown[]) {
    const channel = channelOf(name, members[name])
    for (const page of Symbol.iterator in pages ? pages : [pages]) {
      if (!page.isDestroyed()) page.send(channel, ...payload)
    }
  }

  function awaitLateAreas({ load, tellChat }: LateAreas) {
    for (const name of Object.keys(members) as MemberName[]) {
      const member: Member = members[name]
      if (member.kind === 'event') continue
      const channel = channelOf(name, member)
      const refuse: Listener = ({ sender }, start) => {
        console.error(`Nothing in the main process answers "${name}".`)
        if (member.kind === 'request') throw new Error(FAILED_TO_START)
        if (!member.startsChat) return
        const { requestId, threadId } = start as { requestId: string; threadId?: string }
        tellChat(sender, { requestId, threadId, type: 'error', error: FAILED_TO_START })
      }
      // All waiting messages wait for the same promise, so they continue in the order in which they came.
      register(channel, member, async (message, ...values) => {
        if (!answeredBy.has(channel)) await load()
        return (answeredBy.get(channel)?.listener ?? refuse)(message, ...values)
      })
    }
  }

  return { handle: answer, listen: answer, push, awaitLateAreas }
}
