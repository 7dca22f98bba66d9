import { configService } from '@window/services/config';
import { i18nService, t, useLanguage } from '@window/services/i18n';
import { themeService } from '@window/services/theme';
import { applyTypographyPreferences } from '@window/services/typography';
import type { TextKey } from '@window/texts';
import { useEffect, useState } from 'react';

/** Stands in until the application frame takes its place. */
export function App() {
  const language = useLanguage();
  const [version, setVersion] = useState<string>();
  const [themeId, setThemeId] = useState(themeService.getThemeId);

  useEffect(() => {
    start().then(async () => {
      setThemeId(themeService.getThemeId());
      setVersion(await window.desktopBridge.appInfo.getVersion());
    });
  }, []);

  if (version === undefined) return null;
  return (
    <main className="flex h-full flex-col items-center justify-center gap-8">
      <header className="flex flex-col items-center gap-1">
        <img src="./logo.png" alt="" width={72} height={72} draggable={false} />
        <h1 className="mt-4 text-heading font-semibold">Kelvra Vorlo Code</h1>
        <p className="text-text-muted">{version}</p>
      </header>
      <div className="flex gap-4">
        <select
          aria-label={t('language')}
          value={language}
          onChange={e => i18nService.setLanguage(e.target.value as 'zh')}
        >
          <option value="zh">中文</option>
          <option value="en">English</option>
        </select>
        <select
          aria-label={t('theme')}
          value={themeId}
          onChange={async e => {
            await themeService.selectDefaultThemeById(e.target.value);
            setThemeId(themeService.getThemeId());
          }}
        >
          {themeService.getAllThemes().map(({ meta }) => (
            <option key={meta.id} value={meta.id}>
              {t(`theme-name-${meta.id}` as TextKey)}
            </option>
          ))}
        </select>
      </div>
    </main>
  );
}

async function start(): Promise<void> {
  await configService.init();
  themeService.initialize();
  applyTypographyPreferences(configService.getConfig());
  await i18nService.initialize();
}
