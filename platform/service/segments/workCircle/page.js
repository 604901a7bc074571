// What colleagues tell each other.
{
  const service = '/sorrel-ec-feed/posts'
  // The service answers a change with an empty object, so the list is asked for anew to show the
  // result. The refresh is skipped when the change fails.
  const change = (path, body) => async () => {
    await ask(`${service}/${path}`, body)
    await refresh()
  }
  // Neither field is marked as required, because a text or a picture is enough by itself; the
  // service refuses a post that has neither.
  const write = () =>
    openForm({
      title: t('发动态'),
      fields: [
        { name: 'text', label: t('想说点什么？'), kind: 'area', maxlength: 2000, autofocus: true },
        { name: 'pictures', label: t('图片'), kind: picturesField },
      ],
      submitText: t('发布'),
      // Files cannot travel as JSON, hence the form data. They are appended one by one in the
      // chosen order, which is the order the post keeps.
      async submit({ text, pictures }) {
        const post = new FormData()
        post.append('text', text)
        for (const file of pictures) post.append('picture', file)
        await change('add', post)()
      },
    })
  const answer = ({ id, author }) =>
    openForm({
      title: t('评论{name}', author),
      key: `comment-${id}`,
      fields: [
        { name: 'text', label: t('评论'), kind: 'area', required: true, maxlength: 2000, autofocus: true },
      ],
      submitText: t('发布'),
      submit: values => change('comment', { id, ...values })(),
    })
  // Needs the post's id too, since comment ids are given within a post: the first comments of two
  // posts may both have 0.
  const removeComment = (id, comment) =>
    confirmed(
      t('删除评论'),
      t('确认要删除这条评论吗？'),
      t('删除'),
      change('removeComment', { id, comment: comment.id }),
    )

  // Takes the viewer first and returns the function for `map`. `me` decides whether the like
  // button is pressed and which posts and comments offer removal.
  const card = me => post => {
    const { id, author, text, pictures = [], ts, likes, comments } = post
    // Likes arrive as people, so they are compared by id. The button sends the state that is
    // wanted, not a switch, so the same request sent twice still leaves one like.
    const isLiked = likes.some(one => one.id === me.id)
    const remove = () =>
      confirmed(t('删除动态'), t('确认要删除这条动态吗？'), t('删除'), change('remove', { id }))
    return box(
      h(
        'div',
        { class: 'row' },
        member(author),
        h(
          'div',
          { class: 'wide' },
          author.name,
          h('span', { class: 'note', style: 'display:block' }, moment(ts)),
        ),
      ),
      text && h('p', { class: 'text' }, text),
      pictures.length > 0 && pictureGrid(pictures),
      likes.length > 0 &&
        h(
          'p',
          { class: 'text note' },
          t('{names}觉得很赞', { names: likes.map(({ name }) => name).join('、') }),
        ),
      ...comments.map(comment =>
        h(
          'p',
          { class: 'text comment' },
          h('b', null, comment.author.name),
          `：${comment.text}`,
          comment.author.id === me.id && link(t('删除'), () => removeComment(id, comment)),
        ),
      ),
      h(
        'div',
        { class: 'row' },
        button(
          [icon('thumb-up'), isLiked ? t('取消赞') : t('赞')],
          change('like', { id, isLiked: !isLiked }),
          {
            'aria-pressed': String(isLiked),
            id: `like-${id}`,
          },
        ),
        button([icon('message'), t('评论')], () => answer(post)),
        author.id === me.id && link(t('删除'), remove),
      ),
    )
  }
  // The handlers above read `refresh` only when they are used, so it can be set last. An empty
  // feed shows a hint in place of cards.
  const refresh = show(
    () => ask(`${service}/list`),
    ({ me, posts }) => [
      bar(t('工作圈'), mainButton(t('发动态'), write)),
      h('main', null, ...(posts.length ? posts.map(card(me)) : [empty(t('还没有动态，来发第一条吧'))])),
    ],
  )
}
