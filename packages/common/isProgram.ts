const programs = [
  // Windows
  'exe com scr pif bat cmd ps1 msi msp msix appx application vb vbs vbe js jse wsf wsh hta cpl msc reg inf',
  'chm diagcab xll wsc sct ws scf gadget appref-ms settingcontent-ms search-ms searchconnector-ms library-ms',
  // links, which start what they lead to
  'lnk url desktop webloc inetloc fileloc',
  // macOS
  'app pkg mpkg command tool workflow scpt terminal',
  // Linux
  'appimage run sh deb rpm snap flatpakref',
  'jar jnlp py pyw pyz pyzw',
].flatMap(line => line.split(' '))

/** Systems leave out points and spaces at the end of a name. */
const program = new RegExp(`\\.(${programs.join('|')})[. ]*$`, 'i')

/** Whether a double click would start the file, not show it. */
export const isProgram = (path: string): boolean => program.test(path)
