/** Picture → the extensions that have it. */
const extensions = {
  doc: 'doc docx docm dotx dotm dot',
  url: 'url',
  dmg: 'dmg',
  ai: 'ai',
  pdf: 'pdf',
  png: 'bmp gif ico jpeg jpg png',
  exe: 'exe',
  mp3: 'mp3 wav wma ape m4a midi',
  xlsx: 'xls xlsb xlsm xlsx csv xltx xltm xlt',
  mp4: 'asf avi divx mkv mp4 mpe mpeg mpg rm rmvb vob wmv ts mov flv mxf adts webm',
  ppt: 'ppsx ppt pptx pps pot ppa pptm potx ppsm ppam',
  zip: '7z gzip iso jar rar tar zip',
  txt: 'chm pdg txt wdl',
  folder: 'folder',
  ofd: 'ofd',
  psd: 'psb psd',
  sketch: 'sketch',
  add_folder: 'add_folder',
  add_file: 'add_file',
  md: 'md',
}

const pictureOf = new Map(
  Object.entries(extensions).flatMap(([picture, list]) =>
    list.split(' ').map(extension => [extension, picture]),
  ),
)

/** The name of the picture of a kind of file, by its extension. */
export const filePicture = (extension: string): string => pictureOf.get(extension.toLowerCase()) ?? 'default'
