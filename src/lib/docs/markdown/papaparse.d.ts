/** Only what is used: its published types bring in those of Node.js, which pages don't have. */
declare module 'papaparse' {
  const Papa: {
    parse<Row>(
      text: string,
      options: { skipEmptyLines: 'greedy'; delimitersToGuess: string[] },
    ): { data: Row[] }
  }
  export default Papa
}
