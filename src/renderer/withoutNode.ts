// Pages have no Node.js. If one could use it and still compile, the error expected here would be missing, and the check
// of the pages' types would fail.
// @ts-expect-error
export type { Stats } from 'node:fs'
