/** What all commands of the stand-in share. They run in the project's folder and keep their state in its files. */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

export const args = process.argv.slice(2)

export const hasFlag = name => args.includes(name)

export const option = name => (hasFlag(name) ? args[args.indexOf(name) + 1] : null)

export const print = result => console.log(JSON.stringify(result, null, 2))

export function fail(reason) {
  console.error(`nuvro: ${reason}`)
  process.exit(1)
}

export const readText = file => (existsSync(file) ? readFileSync(file, 'utf8') : '')

export const readJson = file => (existsSync(file) ? JSON.parse(readText(file)) : undefined)

/** In one step: the application reads these files at any moment. */
export function writeJson(file, value) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(`${file}.${process.pid}.tmp`, `${JSON.stringify(value, null, 2)}\n`)
  renameSync(`${file}.${process.pid}.tmp`, file)
}
