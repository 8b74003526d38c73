/** A model's arguments are whatever it wrote. */

export const textArgument = (value: unknown): string => String(value ?? '')

export type Bounds = readonly [usual: number, least: number, most: number]

/** The whole number that the value begins with. */
export function boundedInt(value: unknown, [usual, least, most]: Bounds): number {
  const number = Number.parseInt(String(value), 10)
  return Math.min(most, Math.max(least, Number.isNaN(number) ? usual : number))
}
