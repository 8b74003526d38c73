/** The checks of `npm run check` and `npm test`, by name. */
export const checks = {
  'types of the main process': 'tsc -p tsconfig.json',
  'types of the pages': 'tsc -p tsconfig.page.json',
  "types of the pages' tests": 'tsc -p tsconfig.pageTests.json',
  'class names': 'node tools/checkClassNames.mjs',
  'lint and format': 'biome check --error-on-warnings',
  'names and imports': 'node tools/checkFiles.mjs',
}
