export { sha256Of } from './installRuntime';
export { getRecentComputerUseLogEntries } from './logs';
export { type ComputerUse, startComputerUse } from './start';
