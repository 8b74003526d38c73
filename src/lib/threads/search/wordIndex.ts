/**
 * The texts of all saved chats and which words begin in them, kept on the disk so that nobody has to read the chats again
 * after a start. The chats' own files are the truth: without this one the first search only takes longer.
 */
import { closeSync, existsSync, openSync, rmSync } from 'node:fs'
import { join, relative } from 'node:path'
import SQLite, { type Database } from 'better-sqlite3'
import { sortedBy } from '../../base/lists'
import { isBrokenIndex } from '../summaryIndex'
import type { SearchDoc } from './searchDoc'
import { isOneWord, wordStarts } from './wordStart'

/** Longer words are cut in the index; the search itself compares them whole. */
const LONGEST_WORD = 32

/** Chats that are written at once. The main process, which takes out a deleted chat, waits for no more. */
const BATCH = 10

/** The file is locked for moments only. The search can wait for that; the main process hardly. */
const PATIENCE_MS = 5000
const MAIN_PROCESS_PATIENCE_MS = 100

export interface WordIndex {
  chats(): KnownChat[]
  /** Several are written at once; `flush` writes the last ones. */
  remember(path: string, version: string, doc: SearchDoc): void
  flush(): void
  forget(path: string): void
  /** At least the chats in which a word begins with each of the terms, the newest first. */
  docsWith(terms: readonly string[]): Iterable<SearchDoc>
  close(): void
}

interface KnownChat {
  path: string
  version: string
}

const fileIn = (threadsFolder: string) => join(threadsFolder, '.chat-words-v1.sqlite')

/** What a person has deleted doesn't stay in here until the next search. */
export function forgetWords(threadsFolder: string, file: string): void {
  if (!existsSync(fileIn(threadsFolder))) return
  const index = openWordIndex(threadsFolder, MAIN_PROCESS_PATIENCE_MS)
  index.forget(relative(threadsFolder, file))
  index.close()
}

export function openWordIndex(threadsFolder: string, timeout = PATIENCE_MS): WordIndex {
  const path = fileIn(threadsFolder)
  try {
    // The database itself would make a file that others can read.
    closeSync(openSync(path, 'a', 0o600))
    return indexOf(new SQLite(path, { timeout }))
  } catch (error) {
    return indexInMemory(threadsFolder, error)
  }
}

/**
 * For the rest of this run, where the file can't be used, or its package could not be compiled on this computer. The
 * search then goes through all chats.
 */
export function indexInMemory(threadsFolder: string, failure: unknown): WordIndex {
  // A broken file would stay broken.
  if (isBrokenIndex(failure)) rmSync(fileIn(threadsFolder), { force: true })
  const known = new Map<string, KnownChat & { doc: SearchDoc }>()
  return {
    chats: () => [...known.values()],
    remember: (path, version, doc) => void known.set(path, { path, version, doc }),
    flush() {},
    forget: path => void known.delete(path),
    docsWith: () => sortedBy([...known.values()], ({ doc }) => -doc.updatedAt).map(({ doc }) => doc),
    close() {},
  }
}

function indexOf(db: Database): WordIndex {
  // A crash may cost the file, which is made again.
  for (const pragma of ['synchronous = off', 'journal_mode = memory', 'secure_delete = on']) db.pragma(pragma)
  db.exec(`
    CREATE TABLE IF NOT EXISTS chats (id INTEGER PRIMARY KEY, path TEXT UNIQUE, version TEXT, updatedAt REAL);
    CREATE TABLE IF NOT EXISTS docs (id INTEGER PRIMARY KEY, doc TEXT);
    CREATE VIRTUAL TABLE IF NOT EXISTS words USING fts5(
      text, content = '', contentless_delete = 1, detail = none, prefix = '1 2',
      tokenize = "unicode61 remove_diacritics 0 categories 'C* L* M* N* P* S*'"
    );
  `)
  const known = db.prepare<[], KnownChat>('SELECT path, version FROM chats')
  const idOf = db.prepare<[string], number>('SELECT id FROM chats WHERE path = ?').pluck()
  const addChat = db.prepare('INSERT INTO chats (path, version, updatedAt) VALUES (?, ?, ?)')
  const addDoc = db.prepare('INSERT INTO docs VALUES (?, ?)')
  const addWords = db.prepare('INSERT INTO words (rowid, text) VALUES (?, ?)')
  const removals = ['chats WHERE id', 'docs WHERE id', 'words WHERE rowid'].map(row =>
    db.prepare(`DELETE FROM ${row} = ?`),
  )
  const withWords = db
    .prepare<[string], number>(
      'SELECT id FROM chats WHERE id IN (SELECT rowid FROM words WHERE words MATCH ?) ORDER BY updatedAt DESC',
    )
    .pluck()
  const docOf = db.prepare<[number], string>('SELECT doc FROM docs WHERE id = ?').pluck()

  const forget = db.transaction((path: string) => {
    const id = idOf.get(path)
    if (id !== undefined) for (const remove of removals) remove.run(id)
  })

  const waiting: { path: string; version: string; doc: SearchDoc }[] = []
  const flush = db.transaction(() => {
    for (const { path, version, doc } of waiting.splice(0)) {
      forget(path)
      const { lastInsertRowid: id } = addChat.run(path, version, doc.updatedAt)
      addDoc.run(id, JSON.stringify(doc))
      addWords.run(id, wordsOf([doc.title, ...doc.messages.map(({ text }) => text)]))
    }
  })

  return {
    chats: () => known.all(),
    forget,
    close: () => void db.close(),

    remember(path, version, doc) {
      waiting.push({ path, version, doc })
      if (waiting.length >= BATCH) flush()
    },
    flush,

    *docsWith(terms) {
      const query = terms.map(term => `"${shortened(term).replaceAll('"', '""')}"*`).join(' ')
      for (const id of withWords.all(query)) {
        const doc = docOf.get(id)
        if (doc) yield JSON.parse(doc) as SearchDoc
      }
    },
  }
}

/** Everything that a term can begin with, each once: also the parts of a word with signs in it, such as an address. */
function wordsOf(texts: readonly string[]): string {
  const chunks = new Set<string>()
  for (const text of texts) for (const chunk of text.toLowerCase().split(' ')) chunks.add(chunk)
  const words = new Set<string>()
  for (const chunk of chunks)
    if (isOneWord(chunk)) words.add(shortened(chunk))
    else
      for (const start of wordStarts(chunk))
        words.add(shortened(chunk.slice(start, start + 2 * LONGEST_WORD)))
  return [...words].join(' ')
}

/** By letters: half an emoji is another one. */
const shortened = (word: string): string =>
  word.length > LONGEST_WORD ? Array.from(word).slice(0, LONGEST_WORD).join('') : word
