import { availableParallelism, totalmem } from 'node:os'

const GIGABYTE = 2 ** 30

/** How many test files drive a window at once. Each keeps a little more than one core busy, and a browser in memory. */
export const windowWorkers = Math.max(
  2,
  Math.floor(Math.min(availableParallelism() * 0.75, totalmem() / GIGABYTE)),
)
