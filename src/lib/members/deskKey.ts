/** Names the chat that a person has with a teammate in a project. A new such chat has it as its id. */
export const memberDeskKey = (projectId: string, memberSlug: string): string =>
  `desk_${projectId}_team_${memberSlug.replace(/[^\w-]/g, '_')}`
