/** An answer that goes out as it is, without the envelope of its segment. */
export class Reply {
  constructor(
    readonly status: number,
    readonly body: string | Buffer,
    readonly headers: Record<string, string> = { 'Content-Type': 'application/json; charset=utf-8' },
  ) {}
}

/** An answer that goes out piece by piece, as its parts come. They are made to the end, whether somebody hears them or not; where they fail, the answer is cut off. */
export class StreamedReply extends Reply {
  constructor(
    readonly parts: AsyncIterable<string | Buffer>,
    headers: Record<string, string>,
  ) {
    super(200, '', headers)
  }
}

export const json = (value: unknown, status = 200) => new Reply(status, JSON.stringify(value ?? null))

/** A page, which is never taken from the client's own store unasked. */
export const html = (document: string) =>
  new Reply(200, document, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-cache' })

/** Thrown by a request's handler: the caller gets the code and the message, with `data` when it is given. */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    message: string,
    readonly data?: unknown,
    readonly status = 200,
  ) {
    super(message)
  }
}

export const badRequest = (message: string) => new Refusal(400, message, undefined, 400)
