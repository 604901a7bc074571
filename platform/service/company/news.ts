/** What the company's morning paper wrote, each with a page of its own. */
export const news = [
  {
    code: 'news-revenue',
    daysAgo: 12,
    cover: 'trending-up',
    title: '上季度营收同比增长 23%',
    digest: '续约率创历史新高，三条产品线全部盈利。',
    text: `上季度公司营收同比增长 23%，续约率创历史新高，三条产品线全部盈利。

增长主要来自老客户扩大使用范围，以及制造和物流行业的新签合同。

感谢每一位同事的付出。下季度的重点是 2.0 版本发布和客户服务。`,
  },
  {
    code: 'news-startup',
    daysAgo: 6,
    cover: 'rocket',
    title: '研发专访：把启动时间缩短 300 毫秒',
    digest: '一次关于字体、图片和耐心的优化。',
    text: `“300 毫秒听起来不多，可是每个人每天都会等它。”前端工程师李四说。

他先量了启动时的每一步，发现最慢的是字体和图片：字体改为只加载用到的部分，列表里先显示缩略图。

最难的是耐心：每改一处都要重新测量，没有效果的改动一律撤掉。`,
  },
  {
    code: 'news-salon',
    daysAgo: 1,
    cover: 'users',
    title: '客户沙龙报名进入倒计时',
    digest: '月底周四，公司五楼，期待与您见面。',
    text: `月底周四 14:00，客户沙龙将在公司五楼举行，现在报名已经过半。

当天会演示 2.0 版本，并请三位客户分享使用经验。

想参加或协助的同事，请联系市场销售部陈思琪。`,
  },
]
