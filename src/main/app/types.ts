import type { Shell } from '@shell/types';
import type { MainBridge } from '../bridge';
import type { Protector, Settings, SqliteStore } from '../storage';
import type { Lifecycle } from './lifecycle';
import type { StopList } from './stop';
import type { MainWindow } from './window/mainWindow';

/** The parts that every service is built from. */
export interface Main {
  shell: Shell;
  /** The open database with all stored values. */
  store: SqliteStore;
  settings: Settings;
  protector: Protector;
  bridge: MainBridge;
  mainWindow: MainWindow;
  lifecycle: Lifecycle;
  /** Registers a function that ends the service. `place` determines the order. */
  onStop: StopList['onStop'];
  /** Ends all services in order. The reason is logged. */
  runAppCleanup: StopList['run'];
}
