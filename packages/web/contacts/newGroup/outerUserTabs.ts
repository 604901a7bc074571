import type { PickerTab } from '#common/hostedPages'
import { recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { isError, serviceApi } from '#http'

/** The tab holds a folder for each kind of outside people, whom the service is asked for when a folder opens. */
export async function buildOuterUserTabs({
  tenantId,
  uuid,
}: {
  tenantId?: string
  uuid: string
}): Promise<PickerTab[]> {
  if (!tenantId || !uuid) return []
  const reply = await serviceApi.contacts.getOuterUserType({ tenantId })
  if (isError(reply)) return []
  const data = recordsOf(reply?.dataList).map(({ cateId, cateName }) => ({
    deptId: cateId,
    deptName: cateName,
  }))
  return [
    {
      title: lang('外部人员'),
      key: uuid,
      type: 'dept',
      withMembers: true,
      data,
      async onLoad({ deptId }, answer) {
        const people = await serviceApi.contacts.getOuterUsers({ userType: textOf(deptId), tenantId })
        // the picker hears of the failure, and offers to try again
        if (isError(people)) throw people
        answer?.(people)
      },
      onSearch: (_text, answer) => answer?.(undefined),
      onLoadMore() {},
    },
  ]
}
