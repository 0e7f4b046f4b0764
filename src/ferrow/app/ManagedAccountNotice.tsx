export const ManagedAccountNotice = () => (
  <section className="space-y-2 p-6">
    <h2 className="font-semibold text-lg">账户与登录由应用统一管理</h2>
    <p className="text-muted">可在邮箱的连接设置中添加或移除邮箱账户。</p>
    <a href="/ferrow/settings/connections" className="text-accent hover:underline">
      管理邮箱连接
    </a>
  </section>
);
