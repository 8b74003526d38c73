/** The tools with which engines read and change the application's look. */
import type { InterfaceRejection } from '../../../types'
import { isRecord } from '../../base/json/json'
import { engineFamily, isEngineFamily } from '../engineFamily'
import { engineFamilies, registry, themes } from '../registry'
import { resolveInterface } from '../resolveInterface'
import type { InterfaceStore } from './interfaceStore'

interface InterfaceTool {
  name: string
  description: string
  annotations: Record<string, boolean>
  inputSchema: { type: 'object'; properties: Record<string, object>; additionalProperties: false }
}

/** Engines that run without approvals refuse a tool unless it declares that it is harmless. */
const CHANGES_LOOK_ONLY = {
  readOnlyHint: false,
  destructiveHint: false,
  idempotentHint: true,
  openWorldHint: false,
}

const inputOf = (properties: Record<string, object>): InterfaceTool['inputSchema'] => ({
  type: 'object',
  properties,
  additionalProperties: false,
})
const oneOfOrNull = (options: readonly string[]) => ({ type: ['string', 'null'], enum: [...options, null] })
const recordOrNull = { type: ['object', 'null'] }
const engine = { type: 'string', enum: ['this', ...engineFamilies] }

export const INTERFACE_TOOLS: InterfaceTool[] = [
  {
    name: 'interface_get',
    description:
      'Read the current Nuvro interface, your engine’s effective look, and all allowed options. No changes. Interface colors, fonts, corners, and part layouts apply live in every window. Each engine can have its own overlay. Use this registry before changing a look.',
    annotations: { readOnlyHint: true, openWorldHint: false },
    inputSchema: inputOf({}),
  },
  {
    name: 'interface_set',
    description:
      'Restyle Nuvro live. Merge fields; null clears. name: plain text, 40 chars. base: coffee|paper; background infers base. colors: #rgb|#rrggbb for background,surface,surface-control,line,ink,ink-2,accent,success,danger,gold. Missing colors derive safely; unreadable explicit colors are rejected. font: system|serif|rounded|mono. corner: sharp|soft|round. parts: workspace-nav.side left|right; agent-chat.width and prompt-composer.width narrow|default|wide; agent-chat.density compact|default|roomy. engine omitted changes all; this changes your family; named families from interface_get are allowed. Returns applied paths and rejection reasons. No CSS, URLs, or arbitrary fonts.',
    annotations: CHANGES_LOOK_ONLY,
    inputSchema: inputOf({
      name: { type: ['string', 'null'] },
      base: oneOfOrNull(themes),
      colors: recordOrNull,
      font: oneOfOrNull(Object.keys(registry.fonts)),
      corner: oneOfOrNull(Object.keys(registry.corners)),
      parts: recordOrNull,
      engine,
    }),
  },
  {
    name: 'interface_reset',
    description:
      'Undo or reset the live Nuvro interface. to: previous restores the last change of any scope, keeping ten changes; omit engine for undo. to: default removes the look; engine omitted affects all, this affects your family, or name a family from interface_get. Reset restores the person’s saved theme preference. Does not change chat or project data.',
    annotations: CHANGES_LOOK_ONLY,
    inputSchema: inputOf({ engine, to: { type: 'string', enum: ['default', 'previous'] } }),
  },
]

export const INTERFACE_TOOL_NAMES = INTERFACE_TOOLS.map(({ name }) => name)

export type ToolAnswer = { ok: boolean } & Record<string, unknown>

/** Handles one call. `caller` is the calling engine's family, as its tool server reports it. */
export async function callInterfaceTool(
  store: InterfaceStore,
  toolName: string,
  args: unknown,
  caller: string,
): Promise<ToolAnswer> {
  const tool = INTERFACE_TOOLS.find(({ name }) => name === toolName)
  if (!tool) return { ok: false, error: 'Unknown interface tool' }
  if (!isRecord(args)) return { ok: false, error: 'Expected an object' }

  const isListed = (key: string) => Object.hasOwn(tool.inputSchema.properties, key)
  const rejected = Object.keys(args)
    .filter(key => !isListed(key))
    .map((key): InterfaceRejection => ({ path: key, reason: 'Unknown key' }))
  // Only `interface_set` can reject parts of its arguments and still apply the rest.
  if (rejected.length > 0 && tool.name !== 'interface_set') return { ok: false, rejected }

  const callerFamily = engineFamily(caller)
  if (tool.name === 'interface_get') {
    const { spec, rejected: lastRejected } = await store.get()
    return {
      ok: true,
      spec,
      effective: resolveInterface(spec, callerFamily),
      registry,
      rejected: lastRejected,
    }
  }

  const { engine, to, ...patch } = Object.fromEntries(Object.entries(args).filter(([key]) => isListed(key)))
  if (engine === 'this' && !callerFamily) return { ok: false, error: 'Unknown calling engine family' }
  if (engine !== undefined && engine !== 'this' && !isEngineFamily(engine))
    return { ok: false, rejected: [{ path: 'engine', reason: 'Unknown engine family' }] }
  const scope = engine === 'this' ? callerFamily || undefined : engine

  if (tool.name === 'interface_reset') {
    const answer = await store.reset({ engine: scope, to: to as string | undefined, source: 'tool' })
    return answer.ok ? { ok: true } : answer
  }
  const answer = await store.set(patch, { engine: scope, source: 'tool', rejected })
  return { ok: answer.ok, applied: answer.applied, removed: answer.removed, rejected: answer.rejected }
}
