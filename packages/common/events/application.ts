/**
 * Ties application events to the values that their handlers get, in order; an empty tuple is a
 * bare signal, and only `reload` may be omitted.
 */
export interface ApplicationEvents {
  switchWebviewEvents: [on: boolean]
  refreshNavWebview: [page: { serviceCode: string }]
  refreshCommonAppData: []
  addAccountAppSucessRefreshData: []
  addTenantAppSucessRefreshCommonData: []
  refreshRedPointStatus: []
  refreshAdsData: [banners: unknown[], reload?: boolean]
  refreshApplication: []
  refreshIsSuperManageRightOnQzChanged: []
  updateTenantCommonArr: [list: unknown[]]
  removeCommonAppUpdateLocalArr: [index: number]
}
