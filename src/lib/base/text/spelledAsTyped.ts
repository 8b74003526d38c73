/** A name for comparing, in small letters. A Mac's disk may keep accents apart from their letters; nobody types them so. */
export const spelledAsTyped = (name: string): string => name.normalize().toLowerCase()
