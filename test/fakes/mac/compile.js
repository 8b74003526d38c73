// How the stand-in `osascript` reads a call, and what it won't run because the real one couldn't read it.
import { Script } from 'node:vm'

/** Words of AppleScript's own, which no variable may bear. */
const RESERVED = new Set(
  `about above after against and apart around as aside at back before beginning behind below beneath beside between but by
  considering contain contains continue copy div does eighth else end equal equals error every exit false fifth first for
  fourth from front get given global if ignoring in instead into is it its last local me middle mod my ninth not of on onto
  or out over prop property put ref reference repeat return returning script second set seventh since sixth some tell tenth
  that the then third through thru timeout times to transaction true try until where while whose with without`.split(
    /\s+/,
  ),
)
const NAMED = [
  /^set (\w+) to /,
  /^set \{([^}]*)\} to /,
  /^repeat with (\w+) (?:in|from) /,
  /^on error (\w+)$/,
  /^on \w+\(([^)]*)\)$/,
  /^property (\w+) ?:/,
]
const OPENS = /^(?:(tell) (?!.* to )|(repeat)\b|(if) .* then$|(try)$|on (?!error\b)(?:open )?(\w+))/

/**
 * What a call of `osascript` runs, and the values that it hands over.
 * @param {string[]} args
 */
export function scriptOf(args) {
  const end = args.includes('--') ? args.indexOf('--') : args.length
  const own = args.slice(0, end)
  return { source: own.filter((_, at) => own[at - 1] === '-e').join('\n'), values: args.slice(end + 1) }
}

/** @param {string[]} args */
export function compileError(args) {
  const { source } = scriptOf(args)
  try {
    if (args[0] === '-l') void new Script(source)
    else checkAppleScript(source)
  } catch (error) {
    return `0:1: syntax error: ${/** @type {Error} */ (error).message} (-2741)`
  }
}

/**
 * No grammar: only the faults that are easily made in lines which are put together.
 * @param {string} source
 */
function checkAppleScript(source) {
  const open = []
  for (const line of source.replace(/"(?:\\.|[^"\\])*"/gs, '""').split('\n')) {
    const text = line.trim()
    if (text.replaceAll('""', '').includes('"')) throw new Error(`A text doesn't end: ${line}`)
    const names = NAMED.flatMap(pattern => (pattern.exec(text)?.[1] ?? '').split(/,\s*/))
    const taken = names.find(name => RESERVED.has(name))
    if (taken) throw new Error(`Expected expression but found “${taken}”.`)
    const block = OPENS.exec(text)?.slice(1).find(Boolean)
    if (block) open.push(block)
    const [, closed] = /^end\b ?(\w*)/.exec(text) ?? []
    if (closed === undefined) continue
    const last = open.pop()
    if (!last || (closed && closed !== last)) throw new Error(`Expected “end ${last}” but found “${text}”.`)
  }
  if (open.length > 0) throw new Error(`Expected “end ${open.at(-1)}” but found end of script.`)
}
