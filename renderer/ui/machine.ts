// Which machine the user sits at. Ombrel is made for Macs, and also runs on Linux, where some things can't be there.

export const isMac = navigator.platform.startsWith('Mac')

/** What texts call the machine. In Chinese, a space parts "Mac" from the word that follows. */
export const THIS_MAC = isMac ? { en: 'this Mac', zh: '这台 Mac ' } : { en: 'this computer', zh: '这台电脑' }

/** What buttons say that open the folder of a file in the system's own window. */
export const SHOW_FOLDER = isMac
  ? { en: 'Show in Finder', zh: '在访达中显示' }
  : { en: 'Show folder', zh: '显示文件夹' }
