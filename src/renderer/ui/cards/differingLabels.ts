import type { Fact } from './Facts'

/** The facts that not all options have with the same value. */
export function differingLabels(options: { facts: Fact[] }[]): Set<string> {
  const labels = new Set(options.flatMap(({ facts }) => facts.map(({ label }) => label)))
  const valuesOf = (label: string) =>
    new Set(options.map(({ facts }) => facts.find(fact => fact.label === label)?.value))
  return new Set([...labels].filter(label => valuesOf(label).size > 1))
}
