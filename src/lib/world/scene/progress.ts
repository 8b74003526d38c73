import { recordOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { type Point, START } from './village'

/** What the person has seen of a world, and their position in it. */
export interface WorldProgress extends Point {
  /** Names of chunks, like `discoveries`. */
  explored: string[]
  met: string[]
  conversations: number
  discoveries: string[]
}

const CHUNK_NAME = /^-?\d+,-?\d+$/

export function readWorldProgress(stored: string | null): WorldProgress {
  const { x, y, explored, met, conversations: count, discoveries } = recordOf(jsonOf(stored ?? ''))
  const conversations = typeof count === 'number' && Number.isInteger(count) ? count : -1
  if (
    !isCoordinate(x) ||
    !isCoordinate(y) ||
    !Array.isArray(explored) ||
    !Array.isArray(met) ||
    conversations < 0
  )
    return { ...START, explored: [], met: [], conversations: 0, discoveries: [] }
  return {
    x,
    y,
    conversations,
    explored: distinct(explored, CHUNK_NAME),
    met: distinct(met, /^[a-z\d-]{1,80}$/),
    discoveries: distinct(discoveries, CHUNK_NAME),
  }
}

const isCoordinate = (value: unknown): value is number => typeof value === 'number' && Math.abs(value) < 1e7

const distinct = (list: unknown, form: RegExp): string[] =>
  Array.isArray(list) ? [...new Set(list.filter(item => typeof item === 'string' && form.test(item)))] : []
