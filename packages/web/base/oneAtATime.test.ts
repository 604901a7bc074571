import { expect, it } from 'vitest'
import { oneAtATime } from './oneAtATime'

it('asks again only after the answer, whatever that is, and for other things at once', async () => {
  const asked: [string, (error?: Error) => void][] = []
  const [press, isWaiting, waiting] = oneAtATime(
    (id: string) =>
      new Promise<string>((resolve, reject) =>
        asked.push([id, error => (error ? reject(error) : resolve(`done ${id}`))]),
      ),
    id => id,
  )
  const answers = ['a', 'a', 'b'].map(press)
  expect([asked.map(([id]) => id), isWaiting.value, waiting.has('b')]).toEqual([['a', 'b'], true, true])
  asked[0]![1]()
  asked[1]![1](new Error('refused'))
  const results = await Promise.allSettled(answers)
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'fulfilled', 'rejected'])
  expect([await answers[0], await answers[1], isWaiting.value]).toEqual(['done a', undefined, false])
  void press('a')
  expect(asked).toHaveLength(3)
})
