import fs from 'node:fs';
import path from 'node:path';

const FILES = {
  'SKILL.md': '---\ndescription: Searches the web.\n---\nRun scripts/search.sh.',
  'scripts/start-server.sh': '# WEB_SEARCH_FORCE_REPAIR detect_healthy_bridge_server',
  'scripts/search.sh': '# ACTIVE_SERVER_URL try_switch_to_local_server build_search_payload @query_file',
  'node_modules/iconv-lite/encodings/index.js': '',
};
const serverAt = (port: number) => `// decodeJsonRequestBody TextDecoder('gb18030'
  require('node:http').createServer((request, response) => response.end('{}')).listen(${port}, '127.0.0.1');`;

/** Writes a skill whose server answers every request. The program asks after its health at the usual port only. */
export function writeWebSearchSkill(directory: string, port = 8923): void {
  for (const [name, text] of Object.entries({ ...FILES, 'dist/server/index.js': serverAt(port) })) {
    fs.mkdirSync(path.dirname(path.join(directory, name)), { recursive: true });
    fs.writeFileSync(path.join(directory, name), text);
  }
}
