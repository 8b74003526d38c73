/** The answers to the feed's plain requests. */
import { type Fields, listOf, numberOf, recordOf, trimmedTextOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import {
  type FeedBulkResult,
  type FeedEngine,
  type FeedEngineList,
  type FeedMember,
  type FeedPage,
  type FeedSettings,
  type FeedTheme,
  type FeedViewAbilities,
  LONG_TEXT_MAX,
  SHORT_TEXT_MAX,
} from '../records'
import { normalizeFeedCard } from './card'
import { normalizeFeedMessage } from './comments'
import { count, each, firstOf, oneOf, text } from './rules'

export function normalizeFeedPage(value: unknown): FeedPage | null {
  const raw = recordOf(value)
  if (!Array.isArray(raw.cards)) return null
  const counts = Object.entries(recordOf(raw.counts)).map(([filter, number]) => [filter, count(number)])
  return {
    cards: each(raw.cards, normalizeFeedCard),
    nextCursor: text(raw.next_cursor),
    theme: normalizeFeedTheme(raw.theme) ?? undefined,
    counts: isRecord(raw.counts) ? Object.fromEntries(counts) : undefined,
  }
}

export function normalizeFeedTheme(value: unknown): FeedTheme | null {
  if (!isRecord(value)) return null
  const raw = isRecord(value.theme) ? value.theme : value
  return { text: trimmedTextOf(raw.text), canEdit: raw.can_edit !== false }
}

/** The answer to a message that wasn't streamed. */
export function normalizeSent(value: unknown) {
  const raw = recordOf(value)
  return {
    message: normalizeFeedMessage(raw.message),
    reply: normalizeFeedMessage(raw.reply),
    card: normalizeFeedCard(raw.card),
    replyPending: raw.reply_pending === true,
  }
}

export function normalizeFeedAbilities(value: unknown): FeedViewAbilities {
  const raw = recordOf(value)
  const has = (name: string) => raw[name] === true
  const limit = (value: unknown) => ((numberOf(value) ?? 0) >= LONG_TEXT_MAX ? LONG_TEXT_MAX : SHORT_TEXT_MAX)
  return {
    post: has('post'),
    askAny: has('askAny'),
    replies: has('replies'),
    startGoal: has('startGoal'),
    replyMax: limit(raw.replyMax),
    discuss: has('discuss'),
    postMax: limit((has('discuss') || has('post')) && raw.postMax),
    work: has('work'),
    independent: has('independent'),
    clear: has('clear'),
    setup: has('setup'),
    dismiss: has('dismiss'),
  }
}

export function normalizeFeedEngines(value: unknown): FeedEngineList | null {
  const raw = recordOf(value)
  if (!Array.isArray(raw.engines)) return null
  const defaultId = firstOf(
    raw.default_engine,
    raw.engine_in_effect,
    raw.current,
    recordOf(raw.settings).default_engine,
  )
  const listed = raw.engines.filter(isRecord)
  const hasCloud = listed.some(
    engine => (isCloud(engine) && isUsable(engine)) || engine.needs_sign_in === true,
  )
  const engines = listed.flatMap((engine): FeedEngine[] => {
    const id = text(engine.id)
    const ready = engine.needs_sign_in !== true && (hasCloud || !isCloud(engine) || isUsable(engine))
    if (!id || (ready && !isUsable(engine))) return []
    const name = firstOf(engine.name, engine.label) ?? id
    const current = engine.current === true || engine.default === true || id === defaultId
    return [
      {
        id,
        name,
        where: isCloud(engine) ? 'nuvro' : 'local',
        current,
        ready,
        reason: ready ? null : text(engine.reason),
      },
    ]
  })
  return { engines, current: defaultId ?? engines.find(({ current }) => current)?.id ?? null }
}

const isCloud = ({ where, kind, local }: Fields) =>
  where === 'nuvro' || kind === 'nuvro' || kind === 'cloud' || local === false

const isUsable = ({ usable, available, ready }: Fields) => ![usable, available, ready].includes(false)

export function normalizeFeedSettings(value: unknown): FeedSettings | null {
  if (!isRecord(value)) return null
  const raw = isRecord(value.settings) ? value.settings : value
  const cannotRun = raw.engine_available === false || value.engine_available === false
  return {
    defaultEngine: firstOf(raw.default_engine, raw.engine_in_effect, raw.defaultEngine),
    ...(Array.isArray(raw.model_engines) && {
      modelEngines: each(raw.model_engines, id => oneOf(['claude', 'codex', 'cursor', 'devin'], id)),
      defaultModel: text(raw.model_in_effect),
    }),
    engineReason: cannotRun ? firstOf(raw.engine_reason, value.engine_reason) : null,
    ...(typeof raw.everyone === 'boolean' && { everyone: raw.everyone }),
  }
}

export function normalizeFeedMembers(value: unknown): FeedMember[] | null {
  const { members } = recordOf(value)
  return Array.isArray(members) ? each(members, memberOf) : null
}

function memberOf(value: unknown): FeedMember | null {
  const raw = recordOf(value)
  const name = firstOf(raw.name, raw.slug, raw.id)?.replace(/^agent:/, '')
  if (!name) return null
  return {
    name,
    role: firstOf(raw.role, raw.title),
    on: raw.on === true || raw.always_on === true || raw.status === 'on',
    engine: firstOf(raw.engine, raw.engine_in_effect, raw.model),
    engineName: text(raw.engine_name),
  }
}

export function normalizeBulkResult(value: unknown, restore = false): FeedBulkResult | null {
  if (!isRecord(value)) return null
  const key = restore ? 'restored' : 'dismissed'
  const isFlat = Array.isArray(value[key]) || Array.isArray(value.skipped) || !isRecord(value.data)
  const raw = isFlat ? value : recordOf(value.data)
  const skipped = listOf(raw.skipped).flatMap(entry => {
    const id = firstOf(entry, recordOf(entry).id)
    return id ? { id, reason: text(recordOf(entry).reason) } : []
  })
  return { done: each(raw[key], text), skipped }
}
