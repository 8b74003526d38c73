import type { Profiler } from 'node:inspector'

type Frame = Profiler.ProfileNode

export const FRAMES_MAX_CHARS = 900
const MAX_FRAMES = 5
const MAX_CALLER_DEPTH = 64
const NO_WORK = ['(root)', '(program)', '(idle)']

/**
 * The functions in which a profile spent most time, hottest first: "parse@dist/main.js:12x40 | open@:0x9 <=
 * load@dist/main.js:7".
 */
export function stallProfileTopFrames({ nodes }: { nodes: Frame[] }, maxChars = FRAMES_MAX_CHARS): string {
  const parents = new Map(nodes.flatMap(node => (node.children ?? []).map(child => [child, node] as const)))

  /** The runtime's own functions mean little without their caller in our code. */
  function callerOf(frame: Frame): string {
    if (frame.callFrame.url || frame.callFrame.functionName === '(garbage collector)') return ''
    let caller = parents.get(frame.id)
    for (let depth = 0; caller && depth < MAX_CALLER_DEPTH; depth++, caller = parents.get(caller.id)) {
      const { url } = caller.callFrame
      if (url && !url.startsWith('node:')) return ` <= ${labelOf(caller)}`
    }
    return ' (native)'
  }

  return nodes
    .filter(({ hitCount, callFrame }) => hitCount && !NO_WORK.includes(callFrame.functionName))
    .sort((a, b) => b.hitCount! - a.hitCount!)
    .slice(0, MAX_FRAMES)
    .map(frame => `${labelOf(frame)}x${frame.hitCount}${callerOf(frame)}`)
    .reduce((text, label) => {
      if (!text) return label
      const longer = `${text} | ${label}`
      return longer.length <= maxChars ? longer : text
    }, '')
}

const labelOf = ({ callFrame: { functionName, url, lineNumber = 0 } }: Frame) =>
  `${functionName || '(anon)'}@${url.split('/').slice(-2).join('/')}:${lineNumber + 1}`
