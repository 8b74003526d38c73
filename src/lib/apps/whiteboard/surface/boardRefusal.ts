/** A refused request, with the status and the sentence for its sender. */
export class BoardRefusal extends Error {
  constructor(
    readonly statusCode: number,
    message: string,
  ) {
    super(message)
  }
}
