/*
 * Joins the log files of several parts of the program into one list of archive names and paths.
 * The fixed paths are added without a check that they exist, because exportLogsZip packs an absent
 * file as an empty entry and reports its name.
 */
import path from 'node:path';
import { getRecentComputerUseLogEntries } from '../../computerUse';
import type { Engine } from '../../engine';
import type { Main } from '../types';
import { getRecentOpenClawDailyLogEntries, type LogEntry } from './logFiles';
import { getRecentMainLogEntries } from './logger';

/** All files that help to analyse a problem. */
export function collectLogEntries({ shell }: Pick<Main, 'shell'>, engine: Engine): LogEntry[] {
  const manager = engine.getOpenClawEngineManager();
  const entries = [
    ...getRecentMainLogEntries(),
    { archiveName: 'cowork.log', filePath: engine.environment.getCoworkLogPath() },
    ...getRecentComputerUseLogEntries(shell.app.paths),
    ...manager.getRecentGatewayLogEntries(),
    ...getRecentOpenClawDailyLogEntries(manager.getOpenClawDailyLogDir()),
  ];
  if (process.platform !== 'win32') return entries;
  // Serves both as the name in the archive and as the file name on disk.
  const name = 'install-timing.log';
  return [...entries, { archiveName: name, filePath: path.join(shell.app.paths.appData, 'VudizIzad', name) }];
}
