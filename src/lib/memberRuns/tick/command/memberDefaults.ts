/** The engine that a member has where nobody names one: by its own file, else by the project's roster. */
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { recordOf, textOf } from '../../../base/json/fields'
import { readFrontMatter } from '../../../base/text/frontMatter'
import { AGENT_ENGINES } from '../../../engines/engineFacts'
import { readMemberFile } from '../memberFiles'

const ROSTER_RUNNABLE_ENGINES: string[] = [...AGENT_ENGINES, 'agy', 'antigravity']
/** A library of the command-line tool's package. */
const MEMBER_ENGINE_MODULE = 'nuvro/lib/member-engine'

export interface EngineDefaults {
  agent?: string
  model?: string
  effort?: string
}

export async function readMemberFrontmatterConfig(root: string, slug: string): Promise<EngineDefaults> {
  const { block } = readFrontMatter(await readMemberFile(root, slug, 'MEMBER.md'))
  const lines = [...(block ?? '').matchAll(/^(agent|model|effort):[ \t]*(\S.*)$/gm)]
  return Object.fromEntries(lines.map(([, key, value = '']) => [key, value.trimEnd()]))
}

/** The project's own copy of the library is a program like any other that it brings along. */
export function rosterPickForMember(
  { root, isTrusted }: { root: string; isTrusted: boolean },
  slug: string,
): EngineDefaults | null {
  try {
    const library = loadLibrary(import.meta.url) ?? (isTrusted && loadLibrary(join(root, 'package.json')))
    const answer = recordOf(library.memberRosterEngine(slug, root))
    const { id, roster_model, roster_effort } = recordOf(answer.engine)
    const agent = textOf(id).toLowerCase()
    if (!ROSTER_RUNNABLE_ENGINES.includes(agent)) return null
    return { agent, model: textOf(roster_model) || textOf(answer.model), effort: textOf(roster_effort) }
  } catch {
    // Most projects have no roster, and the member keeps its default.
    return null
  }
}

function loadLibrary(from: string) {
  try {
    return createRequire(from)(MEMBER_ENGINE_MODULE)
  } catch {
    return null
  }
}
