import { fileVersion } from './fileVersion'

/**
 * What was made of the files that were last read or written, kept as long as they stay as they were: to read a long one
 * again and again would hold up everything else. What is kept is everybody's, and nobody may change it.
 */
export function createKeptReads<Made>(read: (file: string) => Promise<Made | null>, most: number) {
  const kept = new Map<string, { version: string; made: Made }>()

  function keep(file: string, version: string, made: Made): void {
    kept.delete(file)
    kept.set(file, { version, made })
    if (kept.size > most) kept.delete(kept.keys().next().value!)
  }

  return {
    async read(file: string): Promise<Made | null> {
      const version = fileVersion(file)
      const held = kept.get(file)
      const made = version && held?.version === version ? held.made : await read(file)
      if (made) keep(file, version, made)
      else kept.delete(file)
      return made
    },

    /** Call it right after the file was written. */
    noteWritten: (file: string, made: Made): void => keep(file, fileVersion(file), made),
  }
}
