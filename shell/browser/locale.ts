/**
 * The locale in which a browser finds its profile. Where the person's own knows ASCII alone, such as the one that a
 * remote login brings along and that this computer lacks, it opens no window for a home with an umlaut in its path.
 */
export function withLocaleFor(profileFolder: string, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const isPlain = Buffer.byteLength(profileFolder) === profileFolder.length
  if (process.platform !== 'linux' || isPlain) return env
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = env
  return { ...env, LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG }
}
