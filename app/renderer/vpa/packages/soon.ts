/** In ms: so long the user waits to hear of something newer than what he has. */
const patience = 3000

/** What comes in time. Nothing for a failure, or for whatever takes longer. */
export const soon = <Answer>(asked: Promise<Answer>): Promise<Answer | undefined> =>
  Promise.race([asked.catch(() => undefined), new Promise<undefined>(done => setTimeout(done, patience))])
