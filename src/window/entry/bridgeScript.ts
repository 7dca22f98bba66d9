import { connect } from '@shell/page';
import installBridge from '../bridge/install';

// Runs in the window's page before any script of its own.
installBridge(connect());
