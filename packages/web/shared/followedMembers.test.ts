/*
 * Checks that overlapping refreshes of the followed members end with the newer answer, in the
 * replies, the cache and the database alike.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { refreshFollowedMembers } from './followedMembers'

let file: ReturnType<typeof openDatabase>
beforeEach(() => {
  file = openDatabase()
  connectDatabase(file.host)
})
afterEach(() => file.close())

it('keeps whom the user has just begun to follow when an earlier answer comes late', async () => {
  const { cache } = createTestCache()
  const answers: ((ids: string[]) => void)[] = []
  // Holds back each request's resolver, so that the test decides the order of the answers.
  vi.spyOn(serviceApi.pile, 'getMyfollowMembers').mockImplementation(
    () =>
      new Promise(done =>
        answers.push(ids => done({ dataList: ids.map(memberId => ({ memberId })) } as never)),
      ),
  )
  const replies = [refreshFollowedMembers(), refreshFollowedMembers()]
  // The second request is answered first. The late ['7'] must not remove '8', and the first call
  // resolves to the newer list as well.
  answers[1]!(['7', '8'])
  answers[0]!(['7'])
  expect(await Promise.all(replies)).toEqual([
    ['7', '8'],
    ['7', '8'],
  ])
  expect(cache.getRosterManager().follows.keys()).toEqual(['7', '8'])
  expect(file.rows('SELECT memberId FROM followMember')).toEqual([{ memberId: '7' }, { memberId: '8' }])
})
