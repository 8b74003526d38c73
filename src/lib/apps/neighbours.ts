import type { AppDescriptor, AppExperience, AppScreenAnswer } from '../../types'

/** What the catalog asks of those who keep the apps' data. */
export interface AppsNeighbours {
  /** The apps that the person has made in a registered project. */
  listLocalApps(projectPath: string): Promise<AppDescriptor[]>
  /** The screen of an app that has a data source. */
  liveScreen(connector: string, seed: AppExperience | null, projectPath?: string): Promise<AppScreenAnswer>
  /** That source's numbers in a few lines, for a model to chart; empty when there is none. */
  appPromptContext(connector: string, projectPath?: string): Promise<string>
}
