/**
 * Gathers what a turn's intent asks for. That takes child processes and backend calls, so it is kept for five minutes;
 * a load of some parts carries the others over.
 */
import { resolve } from 'node:path'
import { createSingleFlights } from '../../../base/async/singleFlight'
import { isRecent, MINUTE_MS } from '../../../base/durations'
import type { GoogleContext } from '../../../integrations/google/sessionGuard'
import { createNuvroInfoCommand } from '../../localTools/nuvroInfo'
import { cursorSkillRoots } from '../../skills/skillFiles'
import { discoverCursorLocalSkillManifests } from '../../skills/skillManifests'
import type { CursorNeeds } from '../cursor'
import type { ToolIntent } from '../intent/toolIntent'
import { extractNuvroSkillNames } from './cliOutput'
import { type CalendarSnapshot, createConnections, NO_CALENDAR, type Scope } from './connections'
import {
  cursorSkillInventoryMetadata,
  cursorSkillManifestFreshness,
  cursorSkillManifestFreshnessKey,
  NO_SKILLS,
  type SkillFreshness,
  type SkillInventory,
  writeCursorNuvroSkillInventory,
} from './skillInventory'

const CURSOR_NUVRO_TOOL_CONTEXT_TTL_MS = 5 * MINUTE_MS

/** A part that the intent didn't ask for is empty. */
export interface ToolContext {
  loadedAt: number
  skills: SkillInventory
  connectedIntegrations: string[]
  calendar: CalendarSnapshot
}

/** The parts that have been loaded so far. */
interface Loaded extends Partial<ToolContext> {
  loadedAt: number
  /** A load for the calendar alone has looked at no other connection. */
  hasAllIntegrations?: boolean
}

export type ToolContexts = ReturnType<typeof createToolContexts>

export function createToolContexts(needs: CursorNeeds) {
  const { home, neighbours, now = Date.now } = needs
  const { googleSessionGuard } = neighbours.google
  const runNuvroInfoCommand = createNuvroInfoCommand(needs.nuvroCli)
  const connections = createConnections(needs)
  const kept = new Map<string, Loaded>()
  const shareLoad = createSingleFlights<Loaded>()

  async function getCursorNuvroToolContext(
    cwd: string,
    intent: ToolIntent,
    businessId = '',
  ): Promise<ToolContext> {
    const { skills = false, integrations = false, calendar = false } = intent
    if (!skills && !integrations && !calendar) return emptyCursorNuvroToolContext()
    const scope = { folder: resolve(cwd), businessId, session: googleSessionGuard.contextKey() }
    const roots = await cursorSkillRoots(needs, scope.folder)
    const freshness = skills ? await cursorSkillManifestFreshness(roots) : null

    const key = JSON.stringify(scope)
    const known = kept.get(key)
    const isEnough =
      known &&
      isRecent(known.loadedAt, CURSOR_NUVRO_TOOL_CONTEXT_TTL_MS, now()) &&
      (!skills || isAsFreshAs(known.skills, freshness)) &&
      (!integrations || known.hasAllIntegrations) &&
      (!calendar || known.calendar)
    if (isEnough) return viewFor(intent, known)

    const loadKey = [key, skills, integrations, calendar, cursorSkillManifestFreshnessKey(freshness)].join(
      '|',
    )
    const loaded = await shareLoad(loadKey, async () => {
      const [inventory, connected, snapshot] = await Promise.all([
        loadSkills(scope, roots, freshness, known?.skills),
        (integrations || calendar) && connections.inferCursorConnectedIntegrations(scope, intent),
        calendar && connections.loadCursorCalendarSnapshot(scope),
      ])
      const entry: Loaded = {
        ...known,
        loadedAt: now(),
        skills: inventory,
        ...(connected && { connectedIntegrations: connected, hasAllIntegrations: integrations }),
        ...(snapshot && { calendar: snapshot }),
      }
      kept.set(key, entry)
      return entry
    })
    return viewFor(intent, loaded)
  }

  /** All folders share the two files, so every load writes them anew. Without `freshness` nobody asks for skills. */
  async function loadSkills(
    { folder }: Scope,
    roots: string[],
    freshness: SkillFreshness | null,
    known = NO_SKILLS,
  ) {
    if (!freshness || isAsFreshAs(known, freshness)) return writeCursorNuvroSkillInventory(home, known)
    const [manifests, listed] = await Promise.all([
      discoverCursorLocalSkillManifests(needs, folder),
      runNuvroInfoCommand(folder, ['skill', 'list']).then(extractNuvroSkillNames),
    ])
    // A name once seen stays: the tool may merely have been too slow this time.
    const names = [...new Set([...known.names, ...listed, ...manifests.map(({ name }) => name)])].sort()
    const metadata = await cursorSkillInventoryMetadata(roots, manifests)
    return writeCursorNuvroSkillInventory(home, { ...known, names, manifests, metadata, freshness })
  }

  const emptyCursorNuvroToolContext = () => viewFor({}, { loadedAt: now() })

  return {
    /** Empty when it isn't known for whom to load, or when another account signs in meanwhile. */
    async loadFor(google: GoogleContext, cwd: string, intent: ToolIntent): Promise<ToolContext> {
      if (!google.ok) return emptyCursorNuvroToolContext()
      const answer = await googleSessionGuard.run(
        google,
        async () => ({
          ok: true as const,
          context: await getCursorNuvroToolContext(cwd, intent, google.businessId),
        }),
        { allowAnonymous: true },
      )
      return answer.ok ? answer.context : emptyCursorNuvroToolContext()
    },
  }
}

const isAsFreshAs = (skills: SkillInventory | undefined, freshness: SkillFreshness | null) =>
  cursorSkillManifestFreshnessKey(skills?.freshness ?? null) === cursorSkillManifestFreshnessKey(freshness)

const viewFor = (intent: ToolIntent, loaded: Loaded): ToolContext => ({
  loadedAt: loaded.loadedAt,
  skills: (intent.skills && loaded.skills) || NO_SKILLS,
  connectedIntegrations: ((intent.integrations || intent.calendar) && loaded.connectedIntegrations) || [],
  calendar: (intent.calendar && loaded.calendar) || NO_CALENDAR,
})
