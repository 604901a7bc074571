// The member picker's page. The client makes `KorvaneWebSelectMember` when the page has said that it is ready.
;(() => {
  const texts = {
    en_US: {
      选择成员: 'Select members',
      搜索: 'Search',
      最近聊天: 'Recent chats',
      组织架构: 'Organization',
      最近联系: 'Recent contacts',
      群成员: 'Group members',
      内部群: 'Internal groups',
      协作群: 'Collaboration groups',
      智能体: 'AI agents',
      我的好友: 'My friends',
      团队成员: 'Team members',
      已选: 'Selected',
      请先选择: 'Choose somebody first',
      内部: 'Internal',
      取消: 'Cancel',
      确定: 'OK',
      关闭: 'Close',
      移除: 'Remove',
      暂无数据: 'Nothing here',
      没有匹配的结果: 'No matches',
      '加载中...': 'Loading...',
      '加载失败，': 'Could not be loaded. ',
      重新加载: 'Try again',
    },
    zh_TW: {
      选择成员: '選擇成員',
      搜索: '搜尋',
      最近联系: '最近聯繫',
      组织架构: '組織架構',
      群成员: '群成員',
      内部群: '內部群',
      协作群: '協作群',
      智能体: '智慧體',
      团队成员: '團隊成員',
      已选: '已選',
      请先选择: '請先選擇',
      内部: '內部',
      确定: '確定',
      关闭: '關閉',
      暂无数据: '暫無資料',
      没有匹配的结果: '沒有匹配的結果',
      '加载中...': '載入中...',
      '加载失败，': '載入失敗，',
      重新加载: '重新載入',
    },
  }
  // the page that opens the picker names it, too
  let locale = /ocale=(\w+)/.exec(navigator.userAgent)?.[1]
  // The Chinese text is itself the key, so a text without a translation appears in Chinese.
  // `locale` is read at each call, which is why a later change affects whatever is drawn after it.
  const t = text => texts[locale]?.[text] ?? text
  document.title = t('选择成员')
  document.body.append(h('p', { class: 'empty' }, t('加载中...')))

  function departmentFace() {
    const picture = h('span', { class: 'face department' })
    picture.innerHTML =
      '<svg viewBox="0 0 24 24" width="16" height="16" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linejoin="round"><path d="M3 15h6v6H3zM15 15h6v6h-6zM9 3h6v6H9zM6 15v-1a2 2 0 0 1 2-2h8a2 2 0 0 1 2 2v1M12 9v3"/></svg>'
    return picture
  }

  function face({ name, photo, faces }) {
    // Just web addresses and image data are loaded as pictures; any other value falls through to
    // the group's faces or the initials.
    if (/^(https?:|data:image\/)/.test(photo ?? '')) {
      const image = h('img', { src: photo, alt: '', loading: 'lazy' })
      // The replacement is made without the photo, so a picture that fails cannot lead to a second
      // attempt and an endless loop.
      image.addEventListener('error', () => image.parentElement?.replaceWith(face({ name, faces })))
      return h('span', { class: 'face' }, image)
    }
    if (faces?.length) {
      const parts = faces.slice(0, 4).map(one => h('span', { style: coloursOf(one) }, initials(one, 1)))
      return h('span', { class: 'face many' }, ...parts)
    }
    return h('span', { class: 'face', style: coloursOf(name) }, initials(name, 2))
  }

  // What can be picked. `key` tells the same person or group in all tabs.
  const text = value => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')
  // Brings the different spellings of a person's fields into one item for the lists. `record` is
  // what the opener gets back: it keeps the given fields and carries the id and name under both
  // names, so openers that read either one work.
  const personItem = person => {
    const id = text(person.memberId ?? person.member_id ?? person.id)
    const name = text(person.name ?? person.userName)
    return {
      key: `member:${id}`,
      kind: 'members',
      name,
      dept: text(person.deptName),
      spelling: text(person.spelling),
      note: text(person.title ?? person.dutyName),
      photo: text(person.avatar ?? person.photo),
      isRequired: person.isRequired,
      record: { ...person, memberId: id, member_id: id, name, userName: name },
    }
  }
  const groupItem = group => {
    const id = text(group.imGroupId ?? group.id)
    const name = text(group.name ?? group.groupName)
    // An explicit `isInternal` wins. Otherwise the group's type decides: `cooperation`, `2`, an
    // empty or a missing type make it a collaboration group, and any other type an internal one.
    const isInternal =
      group.isInternal ?? !['cooperation', '2', '', 'null'].includes(String(group.groupType ?? ''))
    return {
      key: `group:${id}`,
      kind: isInternal ? 'groups' : 'collaborationGroups',
      name,
      photo: text(group.photo ?? group.groupLogo),
      faces: group.faces,
      tag: isInternal ? t('内部') : undefined,
      record: {
        id,
        imGroupId: id,
        gid: text(group.gid),
        type: 'groupchat',
        groupType: isInternal ? 'group' : 'cooperation',
        name,
        groupName: name,
        groupLogo: text(group.photo ?? group.groupLogo),
      },
    }
  }
  // Agents are chosen as `groups`, so they come back among the groups; `type` and `groupType` in
  // the record tell them apart.
  const agentItem = ({ id, name, photo }) => ({
    key: `agent:${id}`,
    kind: 'groups',
    name,
    photo,
    record: { id, name, groupName: name, groupLogo: photo, type: 'pubaccount', groupType: 'assistant' },
  })
  /** Each as the first company names it. */
  function once(items) {
    const known = new Set()
    // `add` returns the set, which is truthy, so a key passes the first time and is dropped later.
    // The first item with a key is the one that stays, so the order of the input matters.
    return items.filter(({ key }) => !known.has(key) && known.add(key))
  }
  // An item with `open` is a folder: it can be entered but not chosen, and searches leave it out.
  // `open` gives its items at once or as a promise.
  const folder = (name, open, count) => ({ key: `folder:${name}`, name, open, count })

  /** An offline copy of the page was given the service's address and the session's token. */
  const query = new URLSearchParams(location.search)
  const given = name => decodeURIComponent(query.get(name) ?? '')

  async function loadChoice(settings) {
    const token = given('token')
    // An address in the query comes first, then the opener's setting, then the page's own origin.
    const host = given('vudOfflineHost') || settings.domainUrl || location.origin
    const address = `${host}/sorrel-ec-base/zul-wh/zeq-bridge/choice${token ? `?accessToken=${encodeURIComponent(token)}` : ''}`
    const reply = await fetch(address, { credentials: 'include' })
    const { code, data } = await reply.json()
    if (code !== 0) throw new Error(String(code))
    return data
  }

  // The picker itself, made by the opener with its settings. Its state is the current tab, the
  // path of opened folders, the keyword and the two maps of chosen items; methods change that
  // state and then call `draw`, which renders all of it anew. Items for the tabs are computed on
  // demand from the settings and from `choice`, the data loaded from the service, so a redraw is
  // enough to show newer data in a tab's top level.
  class KorvaneWebSelectMember {
    constructor(settings) {
      this.settings = settings
      // Has to come before the panes and tabs are built, since their texts are translated at that
      // moment.
      locale = settings.locale || locale
      // A missing, unreadable or zero count means 500. Those who are fixed count towards the limit
      // too.
      this.limit = Number(settings.maxSelectCount) || 500
      const { members = [], groups = [], collaborationGroups = [] } = settings.haveSelected ?? {}
      const offered = (settings.customTabs ?? []).filter(({ type }) => type !== 'dept')
      // A person whom a custom tab marks as checked or required starts out chosen. Tabs of type
      // `dept` are left out, as their people are known only after a folder is loaded.
      const ticked = offered.flatMap(({ data = [] }) => data.filter(one => one.checked || one.isRequired))
      const given = [
        ...[...members, ...ticked].map(personItem),
        ...[...groups, ...collaborationGroups].map(groupItem),
      ]
      // Keyed by item, so a person given both as a member and by a custom tab is held once, with
      // the later record.
      const byKey = items => new Map(items.map(item => [item.key, item]))
      /** Those who have to be chosen stay so. */
      this.fixed = byKey(given.filter(({ isRequired }) => isRequired))
      this.picked = byKey(given.filter(({ isRequired }) => !isRequired))
      this.hadChoice = this.picked.size > 0
      this.path = []
      this.keyword = ''
      // The order matters: `build` makes the elements that `draw` fills, `show` needs the tabs,
      // and `load` comes last because it draws into the tab that is shown.
      this.build()
      this.tabs = this.makeTabs()
      this.show(this.tabs[0])
      void this.load()
    }

    /** What the last visit learnt stands at once; without the service it stays. */
    async load() {
      // Stored per member, so that people who share a browser do not see each other's contacts.
      const place = `choice ${this.settings.memberId}`
      const stored = localStorage.getItem(place)
      if (stored) this.choice = JSON.parse(stored)
      this.draw()
      this.enterOwnCompany()
      this.failed = false
      try {
        const choice = await loadChoice(this.settings)
        const now = JSON.stringify(choice)
        // An unchanged answer needs no redraw, which leaves the user's place in the list alone.
        if (now === stored) return
        localStorage.setItem(place, now)
        this.choice = choice
        // With a stored copy the company was already entered above; the user may have moved on
        // since and is not to be pulled back.
        if (!stored) this.enterOwnCompany()
      } catch {
        this.failed = true
      }
      this.draw()
    }

    /**
     * The companies whose people are offered. A `tenantId` limits them to that one; a
     * `crossTenant` of exactly 0 leaves the first; without either setting all are offered.
     */
    get people() {
      const { tenantId, crossTenant } = this.settings
      const spaces = this.choice?.spaces ?? []
      if (tenantId) return spaces.filter(({ tenant }) => tenant === tenantId)
      return crossTenant === 0 ? spaces.slice(0, 1) : spaces
    }

    /**
     * Gives the person's whole record, not just the name, and searches all companies regardless of
     * the limits set for the lists.
     */
    nameOf(id) {
      const known = (this.choice?.spaces ?? []).flatMap(({ members }) => members)
      return known.find(({ memberId }) => memberId === id)
    }

    /**
     * Called with true or false it gives one kind of group, without an argument both. The names of
     * up to four known members go along as `faces`, for a group that has no photo.
     */
    groups(isInternal) {
      return (this.choice?.groups ?? [])
        .filter(group => isInternal === undefined || group.isInternal === isInternal)
        .map(group => ({
          ...group,
          faces: group.memberIds.slice(0, 4).flatMap(id => this.nameOf(id)?.name ?? []),
        }))
    }

    /** The departments of a space, one within the other, and the people of each. */
    departments({ members }, level = 0) {
      // The level picks one step of each person's path. Somebody with the path `['Sales',
      // 'North']` is counted in the folder Sales at level 0, in North at level 1, and stands there
      // as a person at level 2, where the path has ended. People without a step at this level
      // follow the folders.
      const at = ({ deptPath = [] }) => deptPath[level]
      const names = new Set(members.map(at).filter(Boolean))
      const folders = [...names].map(name => {
        const inside = members.filter(one => at(one) === name)
        return folder(name, () => this.departments({ members: inside }, level + 1), inside.length)
      })
      return [...folders, ...members.filter(one => !at(one)).map(personItem)]
    }

    organisation() {
      const spaces = this.people
      if (spaces.length === 1) return this.departments(spaces[0])
      return spaces.map(space => folder(space.name, () => this.departments(space), space.members.length))
    }

    membersOfGroups(isInternal) {
      return this.groups(isInternal).map(group => {
        // Members whom the service does not know are left out, so the folder's count can be lower
        // than the group's size.
        const members = group.memberIds.flatMap(id => this.nameOf(id) ?? [])
        return {
          ...folder(group.name, () => members.map(personItem), members.length),
          photo: group.photo,
          faces: group.faces,
        }
      })
    }

    recentChats() {
      return (this.settings.recentChatList ?? []).map(({ id, type, from }) => {
        // the chat with oneself goes by the name of a tool
        const known = id === this.settings.memberId ? {} : this.nameOf(id)
        // What the client says in `from` overrides the service's record, while department and
        // spelling still come from the record if the client has none. The id and the photo are set
        // last, so neither can be lost to the spread.
        if (type !== 'groupchat') return personItem({ ...known, ...from, memberId: id, avatar: from?.photo })
        const group = this.groups().find(({ imGroupId }) => imGroupId === id)
        return groupItem({ ...from, id, isInternal: group?.isInternal, faces: group?.faces })
      })
    }

    makeTabs() {
      const known = {
        recentChat: ['最近聊天', () => this.recentChats()],
        deptMember: ['组织架构', () => this.organisation()],
        member: ['最近联系', () => this.recentPeople()],
        groupMember: ['群成员', () => this.membersOfGroups()],
        group: ['内部群', () => this.groups(true).map(groupItem)],
        collaborationGroup: ['协作群', () => this.groups(false).map(groupItem)],
        assistant: ['智能体', () => (this.choice?.agents ?? []).map(agentItem)],
        myFriend: ['我的好友', () => (this.choice?.friends ?? []).map(personItem)],
        teamMember: ['团队成员', () => this.membersOfGroups(false)],
      }
      const customTabs = this.settings.customTabs ?? []
      const keys = this.settings.tabKeys ?? ['deptMember', 'group']
      const tabs = keys.flatMap(key => {
        // The opener's own tab wins over a built-in one with the same key. A key that is neither
        // gives no tab; `hasOwn` keeps words such as `constructor` from matching an inherited
        // property.
        const custom = customTabs.find(tab => tab.key === key)
        if (custom) return { key, title: custom.title, custom, items: () => this.customItems(custom) }
        const [title, items] = Object.hasOwn(known, key) ? known[key] : []
        return title ? { key, title: t(title), items } : []
      })
      // At least one tab always exists, which the constructor and `draw` rely on.
      return tabs.length
        ? tabs
        : [{ key: 'deptMember', title: t('组织架构'), items: () => this.organisation() }]
    }

    /** Everybody once, also who belongs to several companies. */
    everybody() {
      return once(this.people.flatMap(({ members }) => members).map(personItem))
    }

    /** People with whom there is a chat. The client knows them best, where it tells. */
    recentPeople() {
      const recent = this.recentChats().filter(({ kind }) => kind === 'members')
      return recent.length ? recent : (this.choice?.recent ?? []).map(personItem)
    }

    /** The opener fills the tab: with people, or with folders that he loads when they are opened. */
    customItems({ type, data = [], onLoad }) {
      if (type !== 'dept') return data.map(record => ({ ...personItem(record), custom: record }))
      return data.map(record =>
        folder(
          record.deptName,
          () =>
            new Promise((done, fail) => {
              // The people arrive through the callback; the returned promise matters just for its
              // failure, which turns into the folder's offer to try again. A missing list counts
              // as an empty one.
              const took = onLoad?.(record, people => done((people ?? []).map(personItem)))
              Promise.resolve(took).catch(fail)
            }),
        ),
      )
    }

    build() {
      // In a container the opener supplies the frame, so heading and buttons are left out. The
      // confirm button is still made, because `draw` sets its state either way.
      const isWhole = this.settings.renderMode !== 'container'
      this.field = h('input', {
        class: 'search',
        type: 'text',
        placeholder: t('搜索'),
        'aria-label': t('搜索'),
        input: () => this.search(this.field.value.trim()),
        keydown: ({ key, isComposing }) => {
          // While an input method is composing, Enter accepts the word being typed and must not
          // choose anybody.
          if (key === 'Enter' && !isComposing) this.takeFirstHit()
        },
      })
      this.tabBar = h('div', {
        class: 'tabs fs-strip',
        role: 'tablist',
        // a wheel that only turns up and down reaches the tabs that have no room
        wheel: ({ deltaX, deltaY }) => deltaX || (this.tabBar.scrollLeft += deltaY),
      })
      this.trail = h('div', { class: 'path' })
      this.rows = h('div', { class: 'rows' })
      this.count = h('h4', {})
      this.list = h('div', { class: 'list' })
      const cancel = () => this.settings.onCancel?.()
      const panes = h(
        'div',
        { class: 'panes' },
        h('section', { class: 'from' }, this.field, this.tabBar, this.trail, this.rows),
        h('section', { class: 'chosen' }, this.count, this.list),
      )
      const head = h(
        'header',
        { class: 'head' },
        h('span', {}, this.settings.headTitle || t('选择成员')),
        h('button', { type: 'button', 'aria-label': t('关闭'), click: cancel }, '×'),
      )
      this.confirm = h(
        'button',
        { type: 'button', class: 'fs-btn theme-btn', click: () => this.getDataEvent() },
        t('确定'),
      )
      const foot = h(
        'footer',
        { class: 'foot' },
        h('button', { type: 'button', class: 'fs-btn', click: cancel }, t('取消')),
        this.confirm,
      )
      document.body.replaceChildren(...(isWhole ? [head, panes, foot] : [panes]))
      // Assigned as a property, so building again replaces the handler and does not add a second
      // one.
      document.onkeydown = ({ key, isComposing }) => {
        if (key === 'Escape' && !isComposing) cancel()
      }
      this.field.focus()
    }

    show(tab) {
      this.tab = tab
      this.path = []
      this.draw()
      this.enterOwnCompany()
    }

    /** Of several companies the user's own stands open; the path leads to the others. */
    enterOwnCompany() {
      if (this.tab.key !== 'deptMember' || this.path.length || this.people.length < 2) return
      // `enter` draws by itself, so no redraw is needed here. The guard above leaves a path that
      // is already open untouched.
      void this.enter(this.tab.items()[0])
    }

    search(keyword) {
      this.keyword = keyword
      // Earlier findings belong to another word; until new ones arrive, `hits` falls back to
      // filtering the tab's own people.
      this.found = undefined
      if (keyword) for (const tab of this.tabs) if (tab.custom?.type === 'dept') void this.gather(tab)
      const { custom } = this.tab
      if (keyword && custom?.type === 'list' && custom.onSearch) {
        void Promise.resolve(
          custom.onSearch(keyword, found => {
            // An answer for a word that has since been changed is dropped, so slow replies cannot
            // replace newer ones.
            if (this.keyword !== keyword || !Array.isArray(found)) return
            this.found = found.map(record => ({ ...personItem(record), custom: record }))
            this.draw()
          }),
        ).catch(() => {})
      }
      this.draw()
    }

    /** The people of a tab whose folders are loaded when they are opened: once for the search. */
    async gather(tab) {
      if (tab.people) return
      // Set before the wait, so that further keystrokes during loading do not open all the folders
      // again.
      tab.people = []
      const folders = await Promise.allSettled(tab.items().map(item => item.open()))
      tab.people = folders.flatMap(({ value }) => value ?? [])
      // Folders that did load are used at once. After a second the result is forgotten, so the
      // next search asks again for those that failed.
      if (folders.some(({ status }) => status === 'rejected')) setTimeout(() => delete tab.people, 1000)
      this.draw()
    }

    /** The next word takes the place of this one. */
    takeFirstHit() {
      // Toggling works both ways: Enter on a first hit that is already chosen takes it back.
      const [first] = this.keyword ? this.hits() : []
      if (first) this.toggle(first)
      this.field.select()
    }

    /** Among everything that the tabs offer. */
    hits() {
      const word = this.keyword.toLowerCase()
      const has = ({ name, note, spelling }) =>
        [name, note, spelling].some(part => part?.toLowerCase().includes(word))
      // A custom list is searched alone, by the opener's findings if there are any. Otherwise the
      // search covers every tab, whichever one is open.
      if (this.tab.custom?.type === 'list')
        return this.found ?? this.tab.items().filter(item => !item.open && has(item))
      const keys = new Set(this.tabs.map(({ key }) => key))
      const people = ['deptMember', 'member', 'groupMember', 'myFriend', 'teamMember', 'recentChat'].some(
        key => keys.has(key),
      )
      // People of the companies stand first, so `once` keeps their record where a tab offers the
      // same person. Custom tabs with folders contribute what `gather` has loaded so far.
      const all = [
        ...(people ? this.everybody() : []),
        ...this.tabs
          .flatMap(tab => (tab.custom ? (tab.people ?? []) : tab.items()))
          .filter(item => !item.open),
      ]
      // Matching comes before removing doubles: a person is found even if only a later record of
      // his fits the word. The department is then put before the note to tell namesakes apart.
      return once(all.filter(has)).map(item => ({
        ...item,
        note: [item.dept, item.note].filter(Boolean).join(' · '),
      }))
    }

    async enter(item) {
      const tab = this.tab
      // The place joins the path before its items are there; undefined `items` is what `drawRows`
      // shows as loading.
      const place = { name: item.name, items: undefined }
      this.path = [...this.path, place]
      this.draw()
      try {
        place.items = await item.open()
      } catch {
        // Trying again first removes the failed place from the path, so the folder does not appear
        // in it twice.
        place.failed = () => {
          this.path = this.path.slice(0, -1)
          void this.enter(item)
        }
      }
      // The user may have gone to another tab during the wait; that one needs no redraw for this
      // folder.
      if (this.tab === tab) this.draw()
    }

    isChosen = ({ key }) => this.fixed.has(key) || this.picked.has(key)

    get total() {
      return this.fixed.size + this.picked.size
    }

    toggle(item) {
      // Whoever is fixed cannot be taken back. At the limit a new item is ignored, but one that is
      // chosen can still be removed.
      if (this.fixed.has(item.key)) return
      if (this.picked.has(item.key)) this.picked.delete(item.key)
      else if (this.total < this.limit) this.picked.set(item.key, item)
      this.draw()
    }

    /** Rows that look the same stay: one that is taken away under the pointer swallows the click. */
    drawItems(items) {
      const known = this.shownRows ?? new Map()
      this.shownRows = new Map()
      const rows = items.map(item => {
        const isFixed = this.fixed.has(item.key)
        const checked = this.isChosen(item)
        // With a limit of 2 and two chosen, all other rows are disabled while the two chosen ones
        // stay usable.
        const isFull = !checked && this.total >= this.limit
        // This text is the key for reusing a row, so whatever changes a row's appearance has to be
        // in it. Choosing one person rebuilds that row alone; reaching the limit also rebuilds the
        // unchosen ones, since `isFull` changes. Functions drop out of JSON, so `open` has no part
        // in the comparison.
        const look = JSON.stringify([item, isFixed, checked, isFull])
        const row = known.get(look) ?? this.row(item, checked, isFixed || isFull)
        this.shownRows.set(look, row)
        return row
      })
      const before = [...this.rows.children]
      const isSame = rows.length === before.length && rows.every((row, index) => row === before[index])
      // Replacing even with the same elements would detach them for a moment, so an unchanged list
      // is not touched.
      if (!isSame) this.rows.replaceChildren(...rows)
    }

    row(item, checked, disabled) {
      const picture = item.open && !item.faces ? departmentFace() : face(item)
      if (item.open) {
        return h(
          'button',
          { type: 'button', class: 'row', click: () => void this.enter(item) },
          h('span', { class: 'gap' }),
          picture,
          h('span', { class: 'name' }, item.name),
          h('span', { class: 'count' }, item.count === undefined ? '' : `(${item.count})`),
          h('span', { class: 'more' }, '›'),
        )
      }
      return h(
        'label',
        { class: 'row' },
        h('input', {
          type: 'checkbox',
          checked,
          disabled,
          'data-key': item.key,
          change: () => this.toggle(item),
        }),
        picture,
        h('span', { class: 'name' }, item.name),
        h('span', { class: 'note' }, item.note ?? ''),
      )
    }

    drawRows() {
      const place = this.path.at(-1)
      const isSearch = Boolean(this.keyword)
      // A search goes before an opened folder, and a folder before the tab's top level. The path
      // is kept during a search and is there again when the field is emptied.
      const items = isSearch ? this.hits() : place ? place.items : this.tab.items()
      this.trail.hidden = isSearch || !place
      const steps = this.path.map(({ name }, index) =>
        index === this.path.length - 1
          ? h('span', {}, name)
          : h('button', { type: 'button', click: () => this.back(index + 1) }, name),
      )
      const root = h(
        'button',
        { type: 'button', click: () => this.back(0) },
        this.people[0]?.name && this.tab.key === 'deptMember' && this.people.length === 1
          ? this.people[0].name
          : this.tab.title,
      )
      this.trail.replaceChildren(root, ...steps.flatMap(step => [h('i', {}, '/'), step]))

      // A folder's own failure comes first. A failure of the main data is shown just when no
      // stored copy exists, as that copy otherwise remains usable.
      const retry = place?.failed ?? (this.failed && !this.choice ? () => void this.load() : undefined)
      if (items?.length) return this.drawItems(items)
      const isLoading = !retry && (place ? !place.items : !this.choice && !this.tab.custom)
      const say = isLoading ? '加载中...' : isSearch ? '没有匹配的结果' : '暂无数据'
      const empty = retry
        ? h(
            'p',
            { class: 'empty' },
            t('加载失败，'),
            h('button', { type: 'button', click: retry }, t('重新加载')),
          )
        : h('p', { class: 'empty' }, t(say))
      this.rows.replaceChildren(empty)
    }

    back(length) {
      // The length is the number of folders to keep: 0 returns to the tab's top, and the first
      // folder's button passes 1.
      this.path = this.path.slice(0, length)
      this.draw()
    }

    drawTabs() {
      // The bar is rebuilt only when the tab changes, so other redraws keep its buttons and their
      // focus.
      if (this.shownTab === this.tab) return
      this.shownTab = this.tab
      const bar = this.tabs.map(tab =>
        h(
          'button',
          {
            type: 'button',
            class: 'tab',
            role: 'tab',
            'aria-selected': String(tab === this.tab),
            click: () => this.show(tab),
          },
          tab.title,
        ),
      )
      this.tabBar.replaceChildren(...bar)
    }

    draw() {
      if (!this.tab) return
      // Position and focus are read before the rows are replaced and put back afterwards;
      // otherwise ticking a box with the keyboard would lose the user's place. The key is escaped
      // because it holds a colon and an id from outside.
      const { scrollTop } = this.rows
      const focused = document.activeElement?.dataset?.key
      this.drawTabs()
      this.drawRows()
      this.rows.scrollTop = scrollTop
      if (focused) this.rows.querySelector(`[data-key="${CSS.escape(focused)}"]`)?.focus()
      this.count.textContent = `${t('已选')} ${this.total}/${this.limit}`
      this.count.classList.remove('missing')
      const chosen = [...this.fixed.values(), ...this.picked.values()]
      this.list.replaceChildren(
        ...chosen.map(item =>
          h(
            'div',
            { class: 'row' },
            face(item),
            h('span', { class: 'name' }, item.name),
            item.tag && h('span', { class: 'tag' }, item.tag),
            !this.fixed.has(item.key) &&
              h(
                'button',
                {
                  type: 'button',
                  class: 'remove',
                  'aria-label': `${t('移除')} ${item.name}`,
                  click: () => this.toggle(item),
                },
                '×',
              ),
          ),
        ),
      )
      this.confirm.disabled = !this.hasChoice
    }

    /** Also when the user takes back all that was chosen before. */
    get hasChoice() {
      // Those who are fixed do not count as a choice: if they are all there is, nothing can be
      // confirmed.
      return this.picked.size > 0 || this.hadChoice
    }

    /** Tells the opener what is chosen now, those who had to be included. */
    getDataEvent() {
      if (!this.hasChoice) {
        // the button may be the opener's, which knows of no choice
        this.count.textContent = t('请先选择')
        this.count.classList.add('missing')
        return this.field.focus()
      }
      const items = [...this.fixed.values(), ...this.picked.values()]
      const result = { members: [], groups: [], collaborationGroups: [], depts: [] }
      // `kind` is the name of the list that the record goes to, so a new kind of item needs its
      // own array in `result`.
      for (const { kind, record } of items) result[kind].push(record)
      // The opener's own tabs go back with every record marked as chosen or not, compared by the
      // same key as in the lists. The field is left out if there are no such tabs.
      const customTab = (this.settings.customTabs ?? [])
        .filter(({ type }) => type !== 'dept')
        .map(({ key, data = [] }) => ({
          key,
          data: data.map(record => ({ ...record, checked: this.isChosen(personItem(record)) })),
        }))
      this.settings.onConfirm?.(customTab.length ? { ...result, customTab } : result)
    }
  }

  // The class has to be in place before `webLoaded` is called, since the client may use it from
  // then on. In a browser without the client's bridge the call is skipped.
  globalThis.KorvaneWebSelectMember = KorvaneWebSelectMember
  void globalThis.korvane?.webLoaded()
})()
