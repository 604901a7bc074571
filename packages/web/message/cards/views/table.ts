/*
 * Says for each type of view which component draws it and which kinds of card may have it.
 * Components imported here load together with this table, while those given to `late` sit behind a
 * dynamic import. The four types that share ChartView have the same names as the keys of
 * `chartOptions`, so another chart of that sort needs an entry in both. Keys are matched exactly,
 * capitals included.
 */
import type { Component } from 'vue'
import { late } from '../../late'
import type { CardKind } from '../records'
import StreamingView from '../answers/StreamingView.vue'
import ChartView from '../charts/ChartView.vue'
import GapView from './GapView.vue'
import ImageView from './ImageView.vue'
import LineView from './LineView.vue'
import LinkView from './LinkView.vue'
import ProgressView from './ProgressView.vue'
import TextView from './TextView.vue'

/**
 * An unknown type has no entry of its own, though `Record<string, KnownView>` does not make the
 * compiler warn of that.
 */
interface KnownView {
  component: Component
  /** The cards that may have it. */
  kinds: readonly CardKind[]
}

const everywhere = (component: Component): KnownView => ({ component, kinds: ['universal', 'robot'] })
/**
 * Leaves out 'robot', so the entry itself tells that such a view does not belong on a robot's
 * card.
 */
const ofApplications = (component: Component): KnownView => ({ component, kinds: ['universal'] })

/** By the type of the view. Each takes `CardViewProps`. */
export const cardViews: Record<string, KnownView> = {
  gapView: ofApplications(GapView),
  imageView: everywhere(ImageView),
  lineView: everywhere(LineView),
  textView: everywhere(TextView),
  linkView: everywhere(LinkView),
  progressView: everywhere(ProgressView),
  buttonView: everywhere(late(() => import('./ButtonView.vue'))),
  multiLinkView: everywhere(late(() => import('./MultiLinkView.vue'))),
  tipsView: ofApplications(late(() => import('./TipsView.vue'))),
  inviteUserListView: ofApplications(late(() => import('./InviteUserListView.vue'))),
  videoView: ofApplications(late(() => import('./VideoView.vue'))),
  chartBarView: everywhere(ChartView),
  chartHorizontalBarView: everywhere(ChartView),
  chartLineView: everywhere(ChartView),
  chartPieView: everywhere(ChartView),
  chartIndicatorCardView: everywhere(late(() => import('../charts/IndicatorView.vue'))),
  rankBarView: everywhere(late(() => import('../charts/RankView.vue'))),
  markdownView: ofApplications(late(() => import('./MarkdownView.vue'))),
  streamingView: ofApplications(StreamingView),
  LLMAnswerView: ofApplications(late(() => import('../answers/FeedbackView.vue'))),
  llmDescribeView: ofApplications(late(() => import('./DescribeView.vue'))),
}
