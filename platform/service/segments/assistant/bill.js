// A new bill, with what a talk with the assistant has gathered for it. The client has put that into the page's storage.
{
  const kept = key => JSON.parse(localStorage.getItem(`api_st__QorCC${key}`) ?? '{}').data
  const given = key => JSON.parse((key && kept(key)) || '{}')

  const isTrip = location.pathname.includes('busistrip')
  const trip = isTrip ? given('VQ_Data') : {}
  const invoices = Object.values(given(address.get('invoiceKey')))
  const { memoapplyids = '' } = given(address.get('bxBusiParamsKey'))
  const rows = [
    [t('开始日期'), trip.dbegindate],
    [t('结束日期'), trip.denddate],
    [t('出发地'), trip.pk_begaddr_name],
    [t('目的地'), trip.pk_endaddr_name],
    [t('事由'), trip.vreason],
    [t('金额'), trip.nestimatedamount],
    [t('发票'), invoices.join('、')],
    [t('出差申请单'), memoapplyids.split(',').join('、')],
  ]
  const hasAny = rows.some(([, value]) => value)
  document.body.prepend(
    bar(address.get('transTypeName') || t('新建单据')),
    h('main', null, box(hasAny ? facts(rows) : empty(t('在这里填写并提交单据。')))),
  )
}
