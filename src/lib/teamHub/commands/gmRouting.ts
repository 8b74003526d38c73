/**
 * The few lines that never reach a chat: "gm" shows the team, "gm ava" or "wake up ava" wakes a member, and "pause
 * everybody" or "put ava to sleep" ends their work.
 */
import { hasText } from '../../base/json/fields'
import { unique } from '../../base/lists'
import { commandForm } from '../commander/text'

export type GmRoute =
  { kind: 'gm-mode' } | { kind: 'wake'; slug: string } | { kind: 'unknown-member'; token: string }

/** Null for ordinary chat, which "gm Alice" is where no member has that name. */
export function parseGmCommand(text: string, memberSlugs: readonly string[]): GmRoute | null {
  const line = lowered(text)
  if (line === 'gm') return { kind: 'gm-mode' }
  const [, verb, token] = /^(gm|wake\s+up)\s+(\S+)$/.exec(line) ?? []
  if (!token) return null
  if (memberSlugs.map(lowered).includes(token)) return { kind: 'wake', slug: token }
  return verb === 'gm' ? null : { kind: 'unknown-member', token }
}

export const isPersonDeskSend = (send: { teamMember?: string | null; mainView?: string }): boolean =>
  hasText(send.teamMember) || send.mainView === 'teamChat'

/** At a member's desk, a bare "gm" is for them. */
export function resolvePersonDeskGmRoute(
  route: GmRoute | null,
  text: string,
  selectedSlug?: string | null,
): GmRoute | null {
  const slug = lowered(selectedSlug ?? '')
  return slug && /^(?:gm|wake(?:\s+up)?)$/.test(lowered(text)) ? { kind: 'wake', slug } : route
}

export const shouldNoOpDuplicateOperateWake = (
  route: GmRoute | null,
  actorId: string,
  operatingActorIds: Iterable<string>,
): boolean =>
  route?.kind === 'wake' &&
  hasText(actorId) &&
  [...operatingActorIds].some(id => id.trim() === actorId.trim())

export function buildPersonDeskUnknownMemberReply(
  token: string,
  members: readonly { slug: string; name?: string }[],
): string {
  const names = unique(members.map(({ slug, name }) => name?.trim() || slug))
  const missing = `No one named "${token.trim() || 'that'}" on this project`
  if (names.length === 0) return `${missing} yet.`
  if (names.length === 1) return `${missing}. ${names[0]} is here.`
  return `${missing}. The team here is ${new Intl.ListFormat('en-US').format(names)}.`
}

const SLEEP = /^(?:please )?(?:(?:stop|pause) (.+?)|put (.+?) to sleep)(?: (?:please|now))?$/
const EVERYBODY = /^(?:everybody|everyone|all(?: of them)?|(?:(?:the|my|our) )?(?:whole )?team)$/

/** Whom to put to sleep. Undefined for other lines, such as "pause ads" if no member has that name. */
export function parseSleepCommand<Member extends { slug: string; name: string }>(
  text: string,
  team: readonly Member[],
): { isEverybody: boolean; members: readonly Member[] } | undefined {
  const [, stopped, put] = SLEEP.exec(commandForm(text)) ?? []
  const called = stopped ?? put
  if (!called) return undefined
  if (EVERYBODY.test(called)) return { isEverybody: true, members: team }
  const names = called.split(/,? and |, /)
  const members = team.filter(({ slug, name }) => [slug, name].some(word => names.includes(lowered(word))))
  return members.length >= names.length ? { isEverybody: false, members } : undefined
}

const lowered = (text: string) => text.trim().toLowerCase()
