/**
 * The three kinds of bridge member. A row of the member table is written with one of them, and the page's
 * function, its types, the main side's typed registration and the checks all follow from that row:
 *
 *     copyText:     request<{ text: string }, boolean>().args('text')        // copyText(text)
 *     startMission: request<MissionStart, Result>().on('tarquen:mission-run') // a channel name of its own
 *     abortChat:    oneWay<ChatAbort>().on('tarquen:chat-abort').from((requestId: string) => ({ requestId }))
 *     onThemeEvent: event<Theme>()
 *
 * A member without `.args` or `.from` sends its one argument unchanged; with payload type `void` it sends nothing.
 */

type Awaitable<T> = T | Promise<T>

/** The page's arguments for a payload built from named parameters, optional where the payload's key is. */
type NamedArgs<Payload, Keys extends readonly (keyof Payload)[]> = Keys extends readonly [
  infer First extends keyof Payload,
  ...infer Rest extends readonly (keyof Payload)[],
]
  ? undefined extends Payload[First]
    ? [value?: Payload[First], ...rest: NamedArgs<Payload, Rest>]
    : [value: Payload[First], ...rest: NamedArgs<Payload, Rest>]
  : []

type OneArgument<Payload> = [Payload] extends [void]
  ? []
  : undefined extends Payload
    ? [payload?: Payload]
    : [payload: Payload]

interface Row {
  /** The channel, when it isn't the one that the member's name gives. */
  readonly channel?: string
}

interface Call<Kind extends 'request' | 'one-way', Payload, Answer, Args extends unknown[]> extends Row {
  readonly kind: Kind
  /** The values that travel for the page's arguments. */
  readonly values: (...args: Args) => unknown[]
  /** Types only: what the main side receives and answers. */
  readonly payload?: Payload
  readonly answer?: Answer
  on(channel: string): Call<Kind, Payload, Answer, Args>
  /** Positional arguments that travel as one record with these keys. */
  args<const Keys extends readonly (keyof Payload)[]>(
    ...keys: Keys
  ): Call<Kind, Payload, Answer, NamedArgs<Payload, Keys>>
  /** Arguments that are shaped into the payload in a way of their own. */
  from<Own extends unknown[]>(shape: (...args: Own) => Payload): Call<Kind, Payload, Answer, Own>
}

export type RequestMember<Payload = any, Answer = any, Args extends unknown[] = any> = Call<
  'request',
  Payload,
  Answer,
  Args
>
export type OneWayMember<Payload = any, Args extends unknown[] = any> = Call<'one-way', Payload, void, Args>

export interface EventMember<Payload = any> extends Row {
  readonly kind: 'event'
  /** An event whose callback is called with no argument, whatever was pushed. */
  readonly bare: boolean
  readonly payload?: Payload
  on(channel: string): EventMember<Payload>
}

export type Member = RequestMember | OneWayMember | EventMember

export function request<Payload = void, Answer = unknown>(): RequestMember<
  Payload,
  Answer,
  OneArgument<Payload>
> {
  return call('request', (...args: unknown[]) => args.slice(0, 1))
}

export function oneWay<Payload = void>(): OneWayMember<Payload, OneArgument<Payload>> {
  return call('one-way', (...args: unknown[]) => args.slice(0, 1))
}

/** A pushed event; `event<void>()` is written `bareEvent()`. */
export function event<Payload>(channel?: string): EventMember<Payload> {
  return { kind: 'event', bare: false, channel, on: name => event<Payload>(name) }
}

export function bareEvent(channel?: string): EventMember<void> {
  return { kind: 'event', bare: true, channel, on: name => bareEvent(name) }
}

function call(kind: 'request' | 'one-way', values: (...args: any[]) => unknown[], channel?: string): any {
  return {
    kind,
    values,
    channel,
    on: (name: string) => call(kind, values, name),
    args: (...keys: string[]) =>
      call(kind, (...args) => [Object.fromEntries(keys.map((key, i) => [key, args[i]]))], channel),
    from: (shape: (...args: any[]) => unknown) => call(kind, (...args) => [shape(...args)], channel),
  }
}

/** The channel of a member: its own, or its name in kebab-case without a leading "on". */
export function channelOf(name: string, member: Row & { kind: string }): string {
  if (member.channel) return member.channel
  const words = member.kind === 'event' ? name.replace(/^on/, '') : name
  return `tarquen:${words.replace(/([a-z0-9])([A-Z])/g, '$1-$2').toLowerCase()}`
}

/** The page's function for one member. */
export type PageFunction<M> =
  M extends Call<'request', any, infer Answer, infer Args>
    ? (...args: Args) => Promise<Answer>
    : M extends Call<'one-way', any, any, infer Args>
      ? (...args: Args) => void
      : M extends EventMember<infer Payload>
        ? (callback: [Payload] extends [void] ? () => void : (payload: Payload) => void) => () => void
        : never

export type PayloadOf<M> = M extends { payload?: infer Payload } ? Payload : never
export type HandlerAnswer<M> = M extends { answer?: infer Answer } ? Awaitable<Answer> : never
