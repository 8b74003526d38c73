/** What the parts that start programs ask of a folder, for one that the person trusts. */
export const trustedFolder = {
  isTrusted: async () => true,
  mayStartTeam: async (_folder: string) => true,
  mayTeamWork: async () => true,
  hasQuietGit: async () => true,
  askBeforeWork: async () => true,
  gitEnv: async () => ({}),
}
