/**
 * Scheduled team work runs while the person uses their computer, and must not put a window in front of them. Its
 * sandbox can't stop a copy of the application from asking the running one for a window, so such a copy leaves by itself.
 */
export function exitInBackgroundWork(env: NodeJS.ProcessEnv): void {
  if (env.NUVRO_BACKGROUND_CLI_ONLY !== '1') return
  console.error('Nuvro does not open a window from background work.')
  process.exit(1)
}
