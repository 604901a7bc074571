import { createHash } from 'node:crypto'
import type { Received } from './call'

/** More than anybody leaves unanswered at a time. */
const mostKept = 500

/** What a form says. Between its fields the browser puts another word each time. */
function contentOf({ headers, body }: Received): string {
  const [, boundary] = /boundary=(.+)/.exec(headers['content-type'] ?? '') ?? []
  const hash = createHash('sha256')
  let from = 0
  for (let at = 0; boundary && (at = body.indexOf(boundary, from)) >= 0; from = at + boundary.length)
    hash.update(body.subarray(from, at))
  return hash.update(body.subarray(from)).digest('hex')
}

/**
 * Does once what a form sends once more because its answer was lost. What was refused is tried again, and so is a form
 * in which something has changed.
 */
export class Repeated {
  private readonly answers = new Map<string, Promise<unknown>>()

  async once(received: Received, work: () => unknown): Promise<unknown> {
    const form = received.headers['x-form']
    if (!form) return work()
    const key = `${String(form)} ${received.path} ${contentOf(received)}`
    const known = this.answers.get(key)
    if (known) return known
    const answer = Promise.resolve().then(work)
    this.answers.set(key, answer)
    answer.catch(() => this.answers.delete(key))
    for (const oldest of this.answers.keys()) if (this.answers.size > mostKept) this.answers.delete(oldest)
    return answer
  }
}
