/** The id of the person's desk chat with a teammate in a project. */
export const deskKeyFor = (projectId: string, member: string): string =>
  `desk_${cleaned(projectId)}_team_${cleaned(member)}`

const cleaned = (text: string): string => text.replace(/[^\w-]/g, '_')
