/*
 * Keeps the words of the dialogs in two languages and hands them out for one of them.
 */
import type { DialogTexts } from '../wire';

export type Language = 'zh' | 'en';

/**
 * `dialogTexts` relies on the order within a pair. `TITLES` and `findPlaces` look up keys by name,
 * and the `!` there silences the compiler, so a key renamed here has to be renamed there too.
 */
const TEXTS: Record<string, [chinese: string, english: string]> = {
  openFile: ['选择文件', 'Choose a file'],
  openFiles: ['选择文件', 'Choose files'],
  openDirectory: ['选择文件夹', 'Choose a folder'],
  saveFile: ['保存为', 'Save as'],
  cancel: ['取消', 'Cancel'],
  open: ['打开', 'Open'],
  choose: ['选择此文件夹', 'Choose this folder'],
  chooseNamed: ['选择“{name}”', 'Choose “{name}”'],
  save: ['保存', 'Save'],
  replace: ['替换', 'Replace'],
  replaceQuestion: ['“{name}”已存在，要替换它吗？', '“{name}” exists already. Replace it?'],
  path: ['路径', 'Path'],
  fileName: ['文件名', 'File name'],
  up: ['上一级文件夹', 'Parent folder'],
  newFolder: ['新建文件夹', 'New folder'],
  newFolderName: ['新文件夹的名称', 'Name of the new folder'],
  create: ['创建', 'Create'],
  showHidden: ['显示隐藏项', 'Show hidden items'],
  fileType: ['文件类型', 'File type'],
  places: ['位置', 'Places'],
  content: ['文件夹内容', 'Folder contents'],
  empty: ['这里什么都没有', 'Nothing here'],
  missing: ['“{name}”不存在', '“{name}” does not exist'],
  noFolder: ['“{name}”不是文件夹', '“{name}” is no folder'],
  noMatch: ['没有符合此类型的文件', 'No files of this type here'],
  home: ['主目录', 'Home'],
  desktop: ['桌面', 'Desktop'],
  documents: ['文档', 'Documents'],
  downloads: ['下载', 'Downloads'],
  computer: ['计算机', 'Computer'],
  ok: ['好', 'OK'],
};

/**
 * Builds a new object at each call, so a changed language shows in the next dialog. `{name}` stays
 * in the text as it is, for the receiver to fill in.
 */
export function dialogTexts(language: Language): DialogTexts {
  return Object.fromEntries(Object.entries(TEXTS).map(([key, [zh, en]]) => [key, language === 'zh' ? zh : en]));
}
