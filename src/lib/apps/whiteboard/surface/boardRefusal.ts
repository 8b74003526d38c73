/** A request that is turned down, with the status and the sentence that its sender gets. */
export class BoardRefusal extends Error {
  constructor(
    readonly statusCode: number,
    message: string,
  ) {
    super(message)
  }
}
