import type { Component } from 'vue'
import CardContent from './CardContent.vue'
import DynamicsContent from './DynamicsContent.vue'
import FileContent from './FileContent.vue'
import LinkContent from './LinkContent.vue'
import PictureContent from './PictureContent.vue'
import PlaceContent from './PlaceContent.vue'
import RecordContent from './RecordContent.vue'
import TextContent from './TextContent.vue'
import VideoContent from './VideoContent.vue'
import VoiceContent from './VoiceContent.vue'

/** What draws a favourite, by its kind. */
export const favTypeMap: Readonly<Record<string, Component>> = {
  1: DynamicsContent,
  2: PictureContent,
  3: VoiceContent,
  4: VideoContent,
  5: LinkContent,
  6: TextContent,
  7: FileContent,
  8: RecordContent,
  9: CardContent,
  10: PlaceContent,
}
