import { resolve } from 'node:path'

/** Where people keep their checkouts. Below these, a folder's tasks count before it is added as a project. */
export const taskDiscoveryRoots = (home: string): string[] =>
  ['dedir', 'projects', 'code'].map(name => resolve(home, name))
