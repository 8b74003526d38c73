/** The relay's shell has both variables. Our own executable is Node.js, which needs no switch to run a script. */
const BROWSER = '"$NUVRO_BROWSER_NODE" "$NUVRO_BROWSER_CLI"'

/** How a turn with tools on this computer works the application's browser and hands work to a teammate. */
export const BROWSER_NOTE = [
  '<nuvro_browser>',
  'You can control the live in-app Nuvro browser panel on this Mac via local_file_op (type: "bash"):',
  `${BROWSER} open <url> [--new-tab]`,
  `${BROWSER} tab <number> | read | find <words> | click <ref> | type <ref> <text> [--submit] | press <Key> | scroll <up|down> | back`,
  'Run interactive browser and lookup requests directly in this chat turn yourself instead of creating a task or delegating to a subagent.',
  `To hand a self-contained piece of work to another teammate in this project (it starts at once on its own engine and its result is posted back here): ${BROWSER} handoff <teammate> <what to do>`,
  '</nuvro_browser>',
].join('\n')
