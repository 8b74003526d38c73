/**
 * Chooses the locale in which the browser finds its profile. The person's own may know ASCII alone, such as one from a
 * remote login that this computer lacks. With it, the browser opens no window if the home folder's path has an umlaut.
 */
export function withLocaleFor(profileFolder: string, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const isPlain = Buffer.byteLength(profileFolder) === profileFolder.length
  if (process.platform !== 'linux' || isPlain) return env
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = env
  return { ...env, LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG }
}
