/** The pieces of the tests on what a person wrote. Choices stand between bars; a blank is any run of white space. */

export const oneOf = (choices: string): string => `\\b(?:${choices.replaceAll(' ', '\\s+')})\\b`

export const says = (choices: string): RegExp => new RegExp(oneOf(choices), 'i')

/** A choice of `first`, and later on the same line one of `later`. */
export const saysInOrder = (first: string, later: string): RegExp =>
  new RegExp(`${oneOf(first)}.*${oneOf(later)}`, 'i')
