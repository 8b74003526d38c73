import type { AppExperience, AppScreenAnswer } from '../../types'

/** The data behind an app's connector, as the catalog needs it. */
export interface AppDataSource {
  liveScreen(connector: string, seed: AppExperience | null, projectPath?: string): Promise<AppScreenAnswer>
  /** The connector's numbers in a few lines, from which a model makes a chart; empty if there are none. */
  appPromptContext(connector: string, projectPath?: string): Promise<string>
}

/** Handles every connector except the audits. */
export type AppsNeighbours = AppDataSource
