/**
 * Reads a script's declaration in a comment near its top: `// launches: app (manual)`, `# launches: nothing (only
 * reads)`.
 */
const DECLARATION =
  /^\s*(?:\/\/|\*|#)\s*launches:\s*(?:(app)(?:\s*(\((?:mac-only|manual|release|(?:with|after) [^)]+)\)))?|nothing\s*\([^)]+\))/
const LINES_READ = 20

/** "app", with its qualifier if it has one; "nothing"; or empty. */
export function launchDeclaration(script: string): string {
  for (const line of script.split('\n', LINES_READ)) {
    const [declared, app, qualifier] = DECLARATION.exec(line) ?? []
    if (declared) return qualifier ? `app ${qualifier}` : (app ?? 'nothing')
  }
  return ''
}

export const launchesApp = (script: string): boolean => launchDeclaration(script).startsWith('app')

/**
 * False if the launch comes only with a flag or after other checks: such a script may run, as its own guard stops it in
 * time.
 */
export const opensAppWhenRun = (script: string): boolean =>
  /^app(?! \((with|after) )/.test(launchDeclaration(script))
