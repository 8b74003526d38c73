/** What is known of a person's Google accounts, from which follows whether a saved copy may still be shown. */
import { randomUUID } from 'node:crypto'
import * as z from 'zod/mini'
import { ACCOUNT_ID } from '../accountId'

export const CACHED_PRODUCTS = ['gmail', 'calendar'] as const
export type CachedProduct = (typeof CACHED_PRODUCTS)[number]

export const isOwner = (text: string) => /^[\da-f]{64}$/.test(text)

const Account = z.string().check(z.regex(ACCOUNT_ID))
export const Token = z.string().check(z.regex(/^[\da-f-]{36}$/))
export const Stamp = z.object({ wall: z.int(), mono: z.string().check(z.regex(/^\d+$/)) })
const Products = z.array(z.enum(CACHED_PRODUCTS))

/** Without a prototype, as an account may be called `constructor`. */
export const byAccount = <Value>(values: Record<string, Value> = {}): Record<string, Value> =>
  Object.assign(Object.create(null), values)

const ByAccount = <Value>(value: z.ZodMiniType<Value>) =>
  z.pipe(
    z.record(Account, value),
    z.transform(values => byAccount<Value>(values)),
  )

const Policy = z.object({
  /** Rises whenever the account is connected or removed. */
  versions: ByAccount(z.int().check(z.nonnegative())),
  removed: z.array(Account),
  connected: ByAccount(z.boolean()),
  /** The accounts in the backend's last list. */
  roster: z.nullable(z.array(Account)),
  /** The tokens of removals whose outcome is unknown. */
  pending: ByAccount(z.array(z.string())),
  events: ByAccount(Stamp),
})

/** A removal that has begun. */
export const Intent = z.object({
  account: Account,
  products: Products,
  pid: z.int().check(z.positive()),
  startedAt: z.int(),
  started: z.optional(Stamp),
  status: z.literal('pending'),
})

const OwnerRecord = z.object({
  /** Stored in every copy, so that a new record invalidates all older ones. */
  incarnation: Token,
  /** True after a comparison with the backend's list of accounts. */
  trusted: z.boolean(),
  gmail: Policy,
  calendar: Policy,
  /** For each removal, the products that a comparison with the backend has settled. */
  resolved: z.record(z.string(), Products),
  intents: z.record(Token, Intent),
})

export type GoogleEventStamp = z.infer<typeof Stamp>
export type GoogleProductPolicy = z.infer<typeof Policy>
export type GoogleOwnerRecord = z.infer<typeof OwnerRecord>

/** A record with any invalid field counts as missing. */
export const readOwnerRecord = (stored: unknown) => OwnerRecord.safeParse(stored).data

export const newOwnerRecord = (): GoogleOwnerRecord => ({
  incarnation: randomUUID(),
  trusted: false,
  gmail: newPolicy(),
  calendar: newPolicy(),
  resolved: {},
  intents: {},
})

export const eventStamp = (): GoogleEventStamp => ({
  wall: Date.now(),
  mono: String(process.hrtime.bigint()),
})

export const compareEvents = (a: GoogleEventStamp, b: GoogleEventStamp): number =>
  Math.sign(a.wall - b.wall || Number(BigInt(a.mono) - BigInt(b.mono)))

const newPolicy = (): GoogleProductPolicy => ({
  versions: byAccount(),
  removed: [],
  connected: byAccount(),
  roster: null,
  pending: byAccount(),
  events: byAccount(),
})
