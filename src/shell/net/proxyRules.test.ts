import { expect, test } from 'vitest';
import { chooseProxy, describeProxy, rulesOfEnvironment, rulesOfGnome, rulesOfMac, rulesOfWindows } from './proxyRules';

const gnome = (mode: string) => `org.gnome.system.proxy autoconfig-url ''
org.gnome.system.proxy ignore-hosts ['localhost', '127.0.0.0/8', '*.intern.example']
org.gnome.system.proxy mode '${mode}'
org.gnome.system.proxy.http host 'web.example'
org.gnome.system.proxy.http port 8080
org.gnome.system.proxy.https host ''
org.gnome.system.proxy.https port 0
org.gnome.system.proxy.socks host 'socks.example'
org.gnome.system.proxy.socks port 1080`;

const mac = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : 169.254/16
  }
  HTTPEnable : 1
  HTTPPort : 3128
  HTTPProxy : web.example
  HTTPSEnable : 0
  SOCKSEnable : 0
}`;

const windows = (server: string, enabled = 1) => `
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings
    ProxyEnable    REG_DWORD    0x${enabled}
    ProxyServer    REG_SZ    ${server}
    ProxyOverride    REG_SZ    *.intern.example;<local>
`;

const environment = {
  https_proxy: 'http://me:secret@web.example:8080',
  NO_PROXY: '.intern.example, 10.0.0.1:81, 10.2.0.0/16, fd00::/8, 10.0.0.0/, 10.0.0.0/8.5',
};

test.each([
  ['GNOME', rulesOfGnome(gnome('auto').replace("url ''", "url 'http://office.example/a.pac'"))],
  [
    'macOS',
    rulesOfMac(`${mac}\n  ProxyAutoConfigEnable : 1\n  ProxyAutoConfigURLString : http://office.example/a.pac`),
  ],
  ['Windows', rulesOfWindows(`${windows('a:1')}    AutoConfigURL    REG_SZ    http://office.example/a.pac\n`)],
])('%s may name a file in place of proxies', (_, rules) => {
  expect(rules).toEqual({ file: 'http://office.example/a.pac', bypass: [] });
});

test.each([
  ['environment', rulesOfEnvironment(environment), 'https://a.example/', 'PROXY web.example:8080'],
  ['environment, other scheme', rulesOfEnvironment(environment), 'http://a.example/', 'DIRECT'],
  ['environment, left out', rulesOfEnvironment(environment), 'https://x.intern.example/', 'DIRECT'],
  ['environment, other port', rulesOfEnvironment(environment), 'https://10.0.0.1:82/', 'PROXY web.example:8080'],
  ['environment, in a network', rulesOfEnvironment(environment), 'https://10.2.3.4/', 'DIRECT'],
  ['environment, in a long network', rulesOfEnvironment(environment), 'https://[fd12::1]/', 'DIRECT'],
  ['environment, in no network', rulesOfEnvironment(environment), 'https://10.3.2.1/', 'PROXY web.example:8080'],
  ['environment, star', rulesOfEnvironment({ all_proxy: 'a:1', no_proxy: '*' }), 'https://a.example/', 'DIRECT'],
  [
    'environment, no scheme',
    rulesOfEnvironment({ ALL_PROXY: 'a.example:1' }),
    'http://b.example/',
    'PROXY a.example:1',
  ],
  ['empty environment', rulesOfEnvironment({ http_proxy: '' }), 'http://b.example/', 'DIRECT'],
  ['GNOME', rulesOfGnome(gnome('manual')), 'http://a.example/', 'PROXY web.example:8080'],
  ['GNOME, rest', rulesOfGnome(gnome('manual')), 'https://a.example/', 'SOCKS5 socks.example:1080'],
  ['GNOME, left out', rulesOfGnome(gnome('manual')), 'http://a.intern.example/', 'DIRECT'],
  ['GNOME, off', rulesOfGnome(gnome('none')), 'http://a.example/', 'DIRECT'],
  ['macOS', rulesOfMac(mac), 'http://a.example/', 'PROXY web.example:3128'],
  ['macOS, scheme off', rulesOfMac(mac), 'https://a.example/', 'DIRECT'],
  ['macOS, left out', rulesOfMac(mac), 'http://printer.local/', 'DIRECT'],
  ['Windows', rulesOfWindows(windows('web.example:8080')), 'https://a.example/', 'PROXY web.example:8080'],
  ['Windows, by scheme', rulesOfWindows(windows('http=a:1;https=b:2')), 'https://a.example/', 'PROXY b:2'],
  ['Windows, local names', rulesOfWindows(windows('web.example:8080')), 'http://intranet/', 'DIRECT'],
  ['Windows, off', rulesOfWindows(windows('web.example:8080', 0)), 'http://a.example/', 'DIRECT'],
  ['loopback', rulesOfEnvironment({ all_proxy: 'a:1' }), 'http://127.0.0.1:5000/', 'DIRECT'],
])('%s', (_name, rules, url, answer) => {
  expect(describeProxy(chooseProxy(rules, url))).toBe(answer);
});
