import { randomInt } from 'node:crypto'

export const newMissionRunId = (time: number, randomCharacters: number): string =>
  `mission_${time}_${randomInt(36 ** (randomCharacters - 1), 36 ** randomCharacters).toString(36)}`
