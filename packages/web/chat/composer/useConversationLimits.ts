/*
 * Sets the upload limits each time another conversation opens. What is already known about the
 * tenant applies at once; the rest is asked for when the page is idle. File sizes are kept per
 * tenant for as long as the module lives, while the direct bucket is asked about anew for each
 * group chat.
 */
import { watch } from 'vue'
import { whenIdle } from '#common/idle'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { getFileSizeLimit } from '#http/callbacks/index'
import type { OpenConversation } from '#web/message/writing/records'
import { refreshFollowedMembers } from '#web/shared/followedMembers'
import { setUploadLimits } from './files/uploadLimits'

const defaultLimit = 300 * 1024 * 1024

/** Tenant → the largest file, in bytes. */
const largestFiles = new Map<string, number>()

const tenantOf = ({ entity }: OpenConversation) =>
  (entity && 'ytenantId' in entity && entity.ytenantId) || undefined

/**
 * Chats other than group chats get `true` without a request. `undefined` means the service failed,
 * and the caller then leaves the setting alone.
 */
async function askDirectBucket(conversation: OpenConversation): Promise<boolean | undefined> {
  if (conversation.type !== 'groupchat') return true
  const { entityType } = conversation
  const reply = await serviceApi.file.getDirectBucket({ tenantId: tenantOf(conversation), entityType })
  return isError(reply) ? undefined : reply.directBucket === 'true'
}

/** A tenant whose answer did not come is asked about again with the next conversation. */
async function askLargestFile(tenant: string): Promise<number> {
  const { token, sign } = vuexBridge.getLogonUser() ?? {}
  const reply = await getFileSizeLimit({ token, sign, ytenantId: tenant })
  if (isError(reply)) return defaultLimit
  // A reply without a size, or with 0, yields the default and is kept like a real answer; only an
  // error leaves the tenant unasked.
  const size = reply?.maxSize || defaultLimit
  largestFiles.set(tenant, size)
  return size
}

/** Learns what may be sent to the open conversation, while nothing waits for it. */
export function useConversationLimits(conversation: () => OpenConversation) {
  let stopWaiting = () => {}

  async function update(open: OpenConversation) {
    // Answers may arrive after the user has moved on, and must not overwrite the limits of the
    // conversation now open. The size is still kept for its tenant.
    const isStillOpen = () => conversation().id === open.id
    const tenant = tenantOf(open) ?? vuexBridge.getTenantId() ?? ''
    const asked = [
      askDirectBucket(open).then(directBucket => {
        if (directBucket !== undefined && isStillOpen()) setUploadLimits({ directBucket })
      }),
    ]
    if (!largestFiles.has(tenant)) {
      asked.push(
        askLargestFile(tenant).then(size => {
          if (isStillOpen()) setUploadLimits({ fileMaxSizeLimit: size })
        }),
      )
    }
    await Promise.all([...asked, refreshFollowedMembers()])
  }

  watch(
    () => conversation().id,
    id => {
      // This drops an update still waiting for idle time; one already under way is held off by
      // `isStillOpen`.
      stopWaiting()
      if (!id) return
      const open = conversation()
      // For a tenant not yet known this passes `undefined`, so the size of the previous
      // conversation's tenant is not handed on.
      setUploadLimits({
        fileMaxSizeLimit: largestFiles.get(tenantOf(open) ?? vuexBridge.getTenantId() ?? ''),
      })
      stopWaiting = whenIdle(() => void update(open))
    },
    { immediate: true },
  )
}
