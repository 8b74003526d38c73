import type { Attachment } from '../../../../types'

/** The person must see which of their files the engine never got, such as one that may hold keys. */
export const withLeftOutMarked = (given: readonly Attachment[], ready: readonly Attachment[]): Attachment[] =>
  given.map(file =>
    ready.some(({ path, convertedFrom }) => file.path === (convertedFrom ?? path))
      ? file
      : { ...file, error: 'Not sent: Nuvro may not read this file.' },
  )
