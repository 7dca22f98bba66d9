import fs from 'node:fs';
import path from 'node:path';
import { isRecord } from '@shared/json';
import type { Protector } from '../storage';
import type { CoworkApiConfig } from './types';

/** Reads and writes the separate configuration file of earlier versions. */
export class CoworkConfigStore {
  private readonly file: string;

  constructor(
    userData: string,
    private readonly protector: Pick<Protector, 'seal' | 'open'>,
  ) {
    this.file = path.join(userData, 'api-config.json');
  }

  saveCoworkApiConfig(config: Omit<CoworkApiConfig, 'apiType'> & { apiType?: unknown }) {
    if (!config.apiKey || !config.baseURL || !config.model) {
      throw new Error('Invalid config: apiKey, baseURL, and model are required');
    }
    const stored: CoworkApiConfig = {
      apiKey: this.protector.seal(config.apiKey.trim()),
      baseURL: config.baseURL.trim(),
      model: config.model.trim(),
      apiType: config.apiType === 'openai' ? 'openai' : 'anthropic',
    };
    fs.mkdirSync(path.dirname(this.file), { recursive: true });
    fs.writeFileSync(this.file, JSON.stringify(stored, null, 2), { mode: 0o600 });
    fs.chmodSync(this.file, 0o600);
    console.info('[cowork-config] API config saved successfully');
  }

  loadCoworkApiConfig(): CoworkApiConfig | null {
    if (!fs.existsSync(this.file)) return null;
    try {
      const stored: unknown = JSON.parse(fs.readFileSync(this.file, 'utf8'));
      if (!isRecord(stored) || typeof stored.apiKey !== 'string') return null;
      const apiKey = this.protector.open(stored.apiKey);
      if (!apiKey || !stored.baseURL || !stored.model) return null;
      const apiType = stored.apiType === 'openai' ? 'openai' : 'anthropic';
      return { ...(stored as unknown as CoworkApiConfig), apiKey, apiType };
    } catch (error) {
      console.error('[cowork-config] Failed to load API config:', error);
      return null;
    }
  }

  deleteCoworkApiConfig() {
    try {
      if (!fs.existsSync(this.file)) return;
      fs.rmSync(this.file);
      console.info('[cowork-config] API config deleted');
    } catch (error) {
      console.error('[cowork-config] Failed to delete API config:', error);
    }
  }
}
