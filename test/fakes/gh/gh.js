#!/usr/bin/env node
/**
 * Stands in for the code host's command-line tool. FAKE_GH names a folder of the test's own (see `fakeGh.ts`), which holds
 * the repository's pull requests, every call, and the answers that the test has fixed.
 */
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import { args, option, print, readJson, writeJson } from '../nuvro/tool.js'

const file = name => join(process.env.FAKE_GH, name)
const pulls = readJson(file('pulls.json')) ?? []

const commands = {
  /** The newest first, with only the fields that were asked for. */
  'pr list'() {
    const state = (option('--state') ?? 'open').toUpperCase()
    const word = /(\S+) in:body/.exec(option('--search') ?? '')?.[1] ?? ''
    const found = pulls
      .filter(pull => ['ALL', pull.state].includes(state) && pull.body.toLowerCase().includes(word))
      .sort((one, other) => other.number - one.number)
      .slice(0, Number(option('--limit') ?? 30))
    print(found.map(askedFields))
  },

  'pr view'() {
    const pull = pulls.find(({ number }) => `${number}` === args[2])
    if (!pull) refuse(`GraphQL: Could not resolve to a PullRequest with the number of ${args[2]}.`)
    print(askedFields(pull))
  },

  'pr merge'() {
    const pull = pulls.find(({ number, state }) => `${number}` === args[2] && state === 'OPEN')
    if (!pull || pull.isDraft || pull.mergeable === 'CONFLICTING')
      refuse(`Pull request #${args[2]} is not mergeable`)
    if (pull.headRefOid !== (option('--match-head-commit') ?? pull.headRefOid))
      refuse('Head branch was modified.')
    const mergedAt = new Date().toISOString().replace(/\.\d+/, '')
    Object.assign(pull, { state: 'MERGED', mergedAt, mergeCommit: { oid: 'e'.repeat(40) } })
    writeJson(file('pulls.json'), pulls)
  },
}

function askedFields(pull) {
  const fields = option('--json').split(',')
  return Object.fromEntries(fields.map(name => [name, pull[name]]))
}

function refuse(reason) {
  console.error(reason)
  process.exit(1)
}

appendFileSync(file('calls.jsonl'), `${JSON.stringify(args)}\n`)
const name = args.slice(0, 2).join(' ')
const fixed = readJson(file('answers.json'))?.[name]
if (fixed?.fails) refuse(fixed.fails)
else if (typeof fixed?.prints === 'string') console.log(fixed.prints)
else if (fixed) print(fixed.prints)
else if (commands[name]) commands[name]()
else refuse(`unknown command "${name}"`)
