/**
 * The kinds of bridge member. Each row of the member table uses one of them, and the page's function, its
 * types, the main side's typed registration and the checks all follow from that row:
 *
 *     copyText:       request<{ text: string }, boolean>().args('text')           // copyText(text)
 *     listProjects:   bareRequest<Project[]>()                                     // sends nothing
 *     runMission:     request<MissionRun, Result>().on('tarquen:mission-run')      // a channel name of its own
 *     abortChat:      oneWay<{ requestId: string }>().from((id: string) => ({ requestId: id }))
 *     onUpdateEvent:  event<UpdateStatus>()
 *
 * A request or message without `.args`, `.from` or `.pair` sends its one argument unchanged.
 */

/** Only for types, never a value: what the main side receives, and what it answers. */
interface Carries<Payload, Answer> {
  readonly carries?: { payload: Payload; answer: Answer }
}

interface Call<Kind extends 'request' | 'one-way', Payload, Answer, Args extends unknown[]>
  extends Carries<Payload, Answer> {
  readonly kind: Kind
  /** The channel, if it isn't the one that follows from the member's name. */
  readonly channel?: string
  /** True for a message that starts a chat turn: the answer comes as chat events for the message's `requestId`. */
  readonly startsChat: boolean
  /** True if the payload is a pair that is sent as two values of one message. */
  readonly isPair: boolean
  /** Turns the page's arguments into the values that are sent. */
  readonly values: (...args: Args) => unknown[]

  on(channel: string): Call<Kind, Payload, Answer, Args>
  /** Sends positional arguments as one record with these keys. If an argument is omitted, so is its key. */
  args<const Keys extends readonly (keyof Payload)[]>(
    ...keys: Keys
  ): Call<Kind, Payload, Answer, NamedArgs<Payload, Keys>>
  /** Makes the payload from the arguments with a function. */
  from<Args extends unknown[]>(shape: (...args: Args) => Payload): Call<Kind, Payload, Answer, Args>
  /** Lets a page omit the record; then an empty one is sent. */
  orEmpty(): Call<Kind, Payload, Answer, [payload?: Payload]>
  /** Sends two arguments as they are; the main side receives them as a pair. */
  pair(): Call<Kind, Payload, Answer, Payload extends unknown[] ? Payload : never>
}

/** The page's arguments for a payload with these keys. An argument is optional if its key is. */
type NamedArgs<Payload, Keys extends readonly (keyof Payload)[]> = Keys extends readonly [
  infer First extends keyof Payload,
  ...infer Rest extends readonly (keyof Payload)[],
]
  ? undefined extends Payload[First]
    ? [value?: Payload[First], ...rest: NamedArgs<Payload, Rest>]
    : [value: Payload[First], ...rest: NamedArgs<Payload, Rest>]
  : []

type OneArgument<Payload> = undefined extends Payload ? [payload?: Payload] : [payload: Payload]

export type RequestMember<Payload = any, Answer = any, Args extends unknown[] = any> = Call<
  'request',
  Payload,
  Answer,
  Args
>
export type OneWayMember<Payload = any, Args extends unknown[] = any> = Call<'one-way', Payload, void, Args>

export interface EventMember<Payload = any> extends Carries<Payload, void> {
  readonly kind: 'event'
  readonly channel?: string
  /** True if the callback is always called without an argument, whatever was pushed. */
  readonly isBare: boolean
  /** True if errors in the page's callback are ignored instead of reaching the page. */
  readonly isForgiving: boolean
  /**
   * True if the event is kept for a page that doesn't listen yet: its first listener gets the last event from before.
   */
  readonly isHeld: boolean

  on(channel: string): EventMember<Payload>
  forgiving(): EventMember<Payload>
  held(): EventMember<Payload>
}

export type Member = RequestMember | OneWayMember | EventMember

export function request<Payload, Answer>(): RequestMember<Payload, Answer, OneArgument<Payload>> {
  return call({ kind: 'request' })
}

/** A request without a payload: whatever a page passes to it, such as a click event, isn't sent. */
export function bareRequest<Answer>(): RequestMember<void, Answer, []> {
  return call({ kind: 'request', values: () => [] })
}

/** A message without an answer. */
export function oneWay<Payload>(): OneWayMember<Payload, OneArgument<Payload>> {
  return call({ kind: 'one-way' })
}

export function chatStart<Payload extends { requestId: string }>(): OneWayMember<
  Payload,
  OneArgument<Payload>
> {
  return call({ kind: 'one-way', startsChat: true })
}

export function event<Payload>(): EventMember<Payload> {
  return subscription({})
}

/** An event without a payload. */
export function bareEvent(): EventMember<void> {
  return subscription({ isBare: true })
}

function call(row: Partial<Call<any, any, any, any>>): any {
  return {
    startsChat: false,
    isPair: false,
    values: (...args: unknown[]) => args.slice(0, 1),
    ...row,
    on: (channel: string) => call({ ...row, channel }),
    args: (...keys: string[]) =>
      call({
        ...row,
        values: (...args) => [withoutGaps(Object.fromEntries(keys.map((key, i) => [key, args[i]])))],
      }),
    from: (shape: (...args: any[]) => unknown) =>
      call({ ...row, values: (...args) => [withoutGaps(shape(...args))] }),
    orEmpty: () => call({ ...row, values: (payload = {}) => [payload] }),
    pair: () => call({ ...row, isPair: true, values: (first, second) => [first, second] }),
  }
}

function subscription(row: Partial<EventMember>): EventMember {
  return {
    kind: 'event',
    isBare: false,
    isForgiving: false,
    isHeld: false,
    ...row,
    on: channel => subscription({ ...row, channel }),
    forgiving: () => subscription({ ...row, isForgiving: true }),
    held: () => subscription({ ...row, isHeld: true }),
  }
}

/** Removes keys without a value, because handlers distinguish a missing key from null. */
function withoutGaps(payload: unknown): unknown {
  if (typeof payload !== 'object' || payload === null) return payload
  return Object.fromEntries(Object.entries(payload).filter(([, value]) => value !== undefined))
}

/**
 * Returns a member's channel: its own one, or its name in kebab-case, for an event without the leading "on". A chat
 * start names its engine first: `startCodexChat` sends on `tarquen:codex-chat-start`.
 */
export function channelOf(name: string, member: Member): string {
  if (member.channel) return member.channel
  const words =
    member.kind === 'event'
      ? name.replace(/^on/, '')
      : member.startsChat
        ? name.replace(/^start(.*)Chat$/, '$1ChatStart')
        : name
  return `tarquen:${words
    .replace(/([a-z0-9])([A-Z])/g, '$1-$2')
    .replace('.', '-')
    .toLowerCase()}`
}

/** The type of the page's function for a member. */
export type PageFunction<M> =
  M extends Call<'request', any, infer Answer, infer Args>
    ? (...args: Args) => Promise<Answer>
    : M extends Call<'one-way', any, any, infer Args>
      ? (...args: Args) => void
      : M extends EventMember<infer Payload>
        ? (callback: (...payload: EventValues<Payload>) => void) => () => void
        : never

/** The values that are sent with an event: its payload, or nothing. */
export type EventValues<Payload> = [Payload] extends [void] ? [] : [payload: Payload]

export type PayloadOf<M extends Member> = NonNullable<M['carries']>['payload']
export type AnswerOf<M extends Member> = NonNullable<M['carries']>['answer']
