import { join } from 'node:path'

/** Below a project: where every kind of run leaves its receipt. */
export const RUNS_FOLDER = 'nuvro/runs'

export const runsFolder = (project: string): string => join(project, RUNS_FOLDER)
