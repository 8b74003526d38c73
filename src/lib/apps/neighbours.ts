import type { AppExperience, AppScreenAnswer } from '../../types'

/** What the catalog asks of whoever keeps the data behind an app's connector. */
export interface AppDataSource {
  liveScreen(connector: string, seed: AppExperience | null, projectPath?: string): Promise<AppScreenAnswer>
  /** Its numbers in a few lines, for a model to chart; empty when there is none. */
  appPromptContext(connector: string, projectPath?: string): Promise<string>
}

/** Answers for every connector but the audits. */
export type AppsNeighbours = AppDataSource
