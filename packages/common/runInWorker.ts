/**
 * Runs a function of this program beside the page, in a worker made for the call. The function reaches nothing
 * outside itself; arguments and result are copies.
 */
export function runInWorker<Arguments extends unknown[], Result>(
  fn: (...values: Arguments) => Result | Promise<Result>,
  ...values: Arguments
): Promise<Result> {
  const source = `onmessage = async ({ data }) => {
    try { postMessage({ result: await (${fn})(...data) }) }
    catch (error) { postMessage({ error: String(error?.message ?? error) }) }
  }`
  const address = URL.createObjectURL(new Blob([source], { type: 'text/javascript' }))
  const worker = new Worker(address)
  const answer = new Promise<Result>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<{ result: Result; error?: string }>) =>
      data.error === undefined ? resolve(data.result) : reject(new Error(data.error))
    worker.onerror = event => reject(new Error(event.message))
    worker.postMessage(values)
  })
  return answer.finally(() => {
    worker.terminate()
    URL.revokeObjectURL(address)
  })
}
