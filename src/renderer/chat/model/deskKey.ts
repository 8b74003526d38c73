/** The ids of chats that belong to something. Every window, and the main process, makes the same id of the same thing. */

/** The id of the person's desk chat with a teammate in a project. */
export const deskKeyFor = (projectId: string, member: string): string =>
  `desk_${cleaned(projectId)}_team_${cleaned(member)}`

export const featureDeskKey = (projectId: string, feature: string): string =>
  `desk_${cleaned(projectId)}_feature_${cleaned(feature)}`

export const appDeskKey = (projectId: string, app: string): string => `desk_${projectId}_app_${app}`

const cleaned = (text: string): string => text.replace(/[^\w-]/g, '_')
