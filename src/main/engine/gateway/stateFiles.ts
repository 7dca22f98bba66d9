import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { readJsonFile } from '@main/ground/files';
import { recordOf } from '@shared/json';
import { isValidPort } from './port';

/** The engine's own files in the runtime's state directory. */
export class GatewayStateFiles {
  readonly configPath: string;
  private readonly tokenPath: string;
  private readonly portPath: string;

  constructor(private readonly stateDir: string) {
    this.configPath = path.join(stateDir, 'openclaw.json');
    this.tokenPath = path.join(stateDir, 'gateway-token');
    this.portPath = path.join(stateDir, 'gateway-port.json');
  }

  readGatewayToken(): string | null {
    try {
      return fs.readFileSync(this.tokenPath, 'utf8').trim() || null;
    } catch {
      return null;
    }
  }

  ensureGatewayToken(): string {
    const existing = this.readGatewayToken();
    if (existing) return existing;
    const token = randomBytes(24).toString('hex');
    fs.mkdirSync(this.stateDir, { recursive: true });
    // Delete it first, because the mode only applies to new files.
    fs.rmSync(this.tokenPath, { force: true });
    fs.writeFileSync(this.tokenPath, token, { mode: 0o600 });
    return token;
  }

  readGatewayPort(): number | null {
    const port = readJsonFile(this.portPath)?.port;
    return isValidPort(port) ? port : null;
  }

  writeGatewayPort(port: number): void {
    fs.writeFileSync(this.portPath, JSON.stringify({ port, updatedAt: Date.now() }, null, 2));
  }

  /** Creates the configuration file if it is missing. An invalid one stays, and the runtime will refuse it. */
  ensureConfigFile(): void {
    fs.mkdirSync(path.dirname(this.configPath), { recursive: true });
    const config = fs.existsSync(this.configPath) ? readJsonFile(this.configPath) : {};
    if (!config) return;
    const gateway = recordOf(config.gateway);
    if (gateway.mode) return;
    const seeded = { ...config, gateway: { ...gateway, mode: 'local' } };
    fs.writeFileSync(this.configPath, `${JSON.stringify(seeded, null, 2)}\n`, { mode: 0o600 });
  }
}
