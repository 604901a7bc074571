import { appConfig, getStageName } from '#common/appConfig'

const names = [
  'weixiao haha deyi crying bizui heiha smart bye wulian goutou wos bait guz quan haode kouzhaohuti jushou',
  'wunai waibo hug mangdaofeiqi huiyi motou dacall piezui se kun ganga angry nanguo jiong zhuakuang toux yuk',
  'baiy aoman zzz jingk yiw xu yun qiaoda cahan koubi huanhu huaixiao youhengheng bis weiqu yinxian kissb',
  'kelian daxiao ill laughing_tears kongju jianxiao zhoumei ye chigua fendou hanb xia emm shehuishehui',
]

/** Addresses of the pictures for a status of one's own, in the order of showing. */
export const statusIcons = () =>
  names
    .join(' ')
    .split(' ')
    .map(
      name => `${appConfig.emoticonImg}/${getStageName()}/mobileStatus/${name}.png?zulCacheControl=noCache`,
    )
