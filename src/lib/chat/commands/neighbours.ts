/** The skills of a folder, as the skill catalog finds them. Both may reject. */
export interface SlashSkills {
  list(folder: string, refresh: boolean): Promise<{ name: string; description: string }[]>
  read(
    folder: string,
    name: string,
  ): Promise<{ ok: true; found: boolean; name?: string; path?: string; content?: string }>
}
