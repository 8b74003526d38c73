/**
 * Many commands of the tool have engines work in the folder, or run its tests, and the tool can't keep them from what
 * came with it. These do nothing of the kind. A command that isn't listed counts as one that does.
 */
const HARMLESS = [
  /^(--version|99|calendar|gmail|imessage|init|integrations|nuvro\.md|slack|task)( |$)/,
  /^campaign (answer|clear|event|list|pause|resume|show|stop)( |$)/,
  /^feed (cards|clear|dismiss|engines|members?|messages|notes|pass|react|repl(y|ies)|say|settings|theme)( |$)/,
  /^feed decide .* dismiss$/,
  /^member (create|goal|list|loop|review|status)( |$)/,
  /^((codex-goal|mission|xp) status|engine roster|improve revisions|skill (audit|list))( |$)/,
  /^\S+ (help|\S+ --help)( |$)/,
]

export const startsEngines = (words: readonly string[]): boolean =>
  !HARMLESS.some(commands => commands.test(words.join(' ')))
