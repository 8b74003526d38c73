/**
 * Added to the environment of a program whose words we look into: it would say "permission denied" in the person's
 * language. Everything else of their locale stays, such as the letters in file names.
 */
export const IN_ENGLISH = { LANGUAGE: 'en' }
