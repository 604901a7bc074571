import { tenantDataCenterUrl } from '#http'

const page = '/sorrel-ec-base/zul-wh/zeq-bridge/select-member.html'

/** The member picker's page at the service. */
export const getSelectMemberPageUrl = () => tenantDataCenterUrl(page)

export const getPickerAddress = async () => getSelectMemberPageUrl()
