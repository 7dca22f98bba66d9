/*
 * Pairs the Chinese and English wording of the messages that the web console shows, and exports
 * `t`, which looks one up by its key for the current language.
 */
import { translator } from '@main/ground/i18n';

/**
 * Chinese comes first in each pair, English second. A placeholder such as `{count}` must have the
 * same name in both, because one set of values fills either text.
 */
export const bridgeTexts = {
  consoleNotRunning: ['本地 Web 服务尚未启动', 'The local web server is not running'],
  consoleHasNoPort: ['本地 Web 服务未获得有效端口', 'The local web server got no valid port'],
  callMalformed: ['RPC 请求格式错误', 'The request is malformed'],
  callNotOffered: ['该功能尚未开放到 Web 端', 'This is not available in the browser yet'],
  windowNotReady: ['桌面窗口尚未就绪', 'The desktop window is not ready'],
  pathOutsideWorkspaces: ['路径不在已授权工作区内', 'The path is outside the folders that the browser may use'],
  addressNotAllowed: ['Web API 请求地址不在允许范围内', 'The browser may not send requests to this address'],
  uploadTooLarge: ['上传文件超过体积限制', 'The file is too large to upload'],
  uploadDiskFull: ['磁盘已满，无法保存上传的文件', 'The disk is full, so the upload could not be stored'],
  zipLeadsOut: ['ZIP 包含越界路径', 'The ZIP archive contains a path that leads out of it'],
  zipHasLinks: ['ZIP 不允许包含符号链接', 'The ZIP archive must not contain symbolic links'],
  zipHasTooManyFiles: ['ZIP 文件数量超过 {count} 个', 'The ZIP archive contains more than {count} files'],
  zipTooLarge: ['ZIP 解压后总体积过大', 'The ZIP archive unpacks to too much data'],
} as const;

export const t = translator(bridgeTexts);
