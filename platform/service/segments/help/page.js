// Short answers to what members ask first.
{
  // Pairs of question and answer, in the order shown; both are translated as the list is built.
  const answers = [
    [t('怎么发起群聊？'), t('点击顶部的“+”，选择“发起群聊”，再选择成员。')],
    [t('怎么找到以前的消息？'), t('在顶部的搜索框输入关键词，或在聊天中打开“聊天搜索”。')],
    [t('怎么把消息变成任务？'), t('右键点击消息，选择“转任务”。任务会出现在“任务清单”中。')],
    [t('怎么约同事开会？'), t('打开“日程”，点击“新建日程”，添加参与人并勾选“视频会议”。')],
    [t('怎么截屏？'), t('点击输入框上方的剪刀，或使用设置中的快捷键。')],
    [t('怎么更换语言？'), t('点击左上角的头像，打开“设置”，选择语言。')],
  ]
  // The `details` element opens and closes by itself, so no click handler is needed.
  const item = ([question, answer]) =>
    h(
      'details',
      { class: 'box' },
      h('summary', { class: 'row opens' }, question),
      h('p', { class: 'text' }, answer),
    )
  document.body.prepend(bar(t('帮助中心')), h('main', null, ...answers.map(item)))
}
