/** Which commands the tool accepts as verifiers: one test command, and no shell. */
export function parseVerifyCommand(command) {
  const [, cwd, rest] = /^(?:cd (\S+) && )?(.*)$/s.exec(command)
  return { ok: /^(node|npm)( [\w./-]+)+$/.test(rest), cwd }
}
