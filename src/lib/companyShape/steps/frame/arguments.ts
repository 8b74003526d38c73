/**
 * A step reads its arguments from left to right. An option that takes a value takes the next argument, whatever that
 * looks like, and is ignored if that is missing or empty. Unknown options are ignored too.
 */
import { resolve } from 'node:path'

export type StepArguments = ReturnType<typeof readStepArguments>

export function readStepArguments(args: string[], valueOptions: string[], cwd: string) {
  const flags = new Set<string>()
  const values: { option: string; value: string }[] = []
  for (let at = 0; at < args.length; at++) {
    const [word = '', next] = args.slice(at)
    if (!valueOptions.includes(word)) flags.add(word)
    else if (next) {
      values.push({ option: word, value: next })
      at++
    }
  }

  /** The last of several options that replace each other. */
  const last = (...options: string[]) => values.findLast(({ option }) => options.includes(option))
  const text = (option: string) => last(option)?.value ?? null

  return {
    /** True if any of them is given. */
    has: (...names: string[]) => names.some(name => flags.has(name)),
    last,
    text,
    path(option: string): string | null {
      const value = text(option)
      return value && resolve(cwd, value)
    },
    /** At least 1. `otherwise` is used for 0 and for anything but a number. */
    count: (option: string, otherwise: number) => countOf(text(option), otherwise),
    /** Like `count`, but an invalid value keeps the one given before it. */
    runningCount: (name: string, otherwise: number) =>
      values.reduce(
        (count, { option, value }) => (option === name ? countOf(value, count) : count),
        otherwise,
      ),
    /** A value that is no positive number means no pause. */
    pauseMs: (option: string, otherwise: number) => Math.max(0, Number(text(option) ?? otherwise) || 0),
  }
}

const countOf = (value: string | null, otherwise: number) => Math.max(1, Number(value) || otherwise)
