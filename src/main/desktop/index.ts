export { isAutoLaunched } from './loginItem';
export { startDesktop } from './start';
