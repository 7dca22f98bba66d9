export { resolveOpenClawRuntimeErrorMessage } from './errors/errorMessage';
export { startTurns } from './start';
