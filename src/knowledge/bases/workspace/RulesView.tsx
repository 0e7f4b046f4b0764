/*
 * Edits a base's name, description and rules, with suggestions above the form and an export button
 * below it. The form lives in the bases store: each change goes there as a patch through
 * `changeRules`, and the inputs read the result back from `rulesForm`. Submitting therefore calls
 * `saveRules` without arguments. `ChangedElsewhere` gets its conflict state from the same store,
 * along with the two ways to settle it.
 */
import { BASE_LIMITS } from "common/knowledge-bases";
import { Download } from "lucide-react";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import { Button, Field, TextArea, TextInput } from "@/core/ui";
import { useBases, useBasesStore, useIsBusy } from "../state/context";
import { ViewFrame } from "./ViewFrame";

/**
 * The texts also serve as React keys in the list, so no two within one array may be equal.
 */
const FOR_AN_EMPTY_BASE = ["建立主题目录，直接编写第一篇知识", "在知识整理中提炼资料，准备入库时选择本库"];
const FOR_A_BASE_WITH_PAGES = [
  "定期核对来源的新版本，保持知识结论和适用边界准确",
  "在知识整理中沉淀新卡片，确认归属后再写入本库",
];

/**
 * Numbers the suggestions by putting a literal 0 before `index + 1`, giving 01 and 02. This holds
 * for up to nine entries; a tenth would read 010.
 */
function Suggestions() {
  // Selects a boolean rather than the count, so going from 3 pages to 4 yields the same value.
  const hasPages = useBases((state) => state.catalogue.pages.length > 0);
  return (
    <div className="rounded-lg bg-panel p-4">
      <p className="text-faint text-xs">根据知识目标生成</p>
      <h3 className="mb-2 font-semibold">知识补强建议</h3>
      <ol className="space-y-1 text-sm">
        {(hasPages ? FOR_A_BASE_WITH_PAGES : FOR_AN_EMPTY_BASE).map((text, index) => (
          <li key={text} className="flex gap-3">
            <span className="font-medium text-accent tabular-nums">0{index + 1}</span>
            {text}
          </li>
        ))}
      </ol>
    </div>
  );
}

export default function RulesView() {
  const { changeRules, keepOwnRules, takeTheirRules, saveRules, exportBase } = useBasesStore();
  const form = useBases((state) => state.rulesForm);
  const changedTwice = useBases((state) => state.changedTwice);
  const refusals = useBases((state) => state.refusals);
  const isBusy = useIsBusy();
  // Draws nothing until the store has a form. The return has to stay below the hooks, which React
  // needs in the same order on each render.
  if (!form) return null;
  return (
    <ViewFrame title="知识策略" text="定义知识库目标、原子化规则和下一步需要补强的内容。">
      <Suggestions />
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a new page.
          event.preventDefault();
          // The result is discarded, so this handler doesn't learn how the save ended.
          void saveRules();
        }}
      >
        <Field label="知识库名称">
          {(ids) => (
            <TextInput
              {...ids}
              required
              maxLength={BASE_LIMITS.name}
              value={form.name}
              onChange={({ target }) => changeRules({ name: target.value })}
            />
          )}
        </Field>
        <Field label="知识库目标">
          {(ids) => (
            <TextArea
              {...ids}
              rows={3}
              maxLength={BASE_LIMITS.description}
              placeholder="这个库要帮助你建立什么能力、解决什么问题？目标越清楚，推荐越准确。"
              value={form.description}
              onChange={({ target }) => changeRules({ description: target.value })}
            />
          )}
        </Field>
        <Field
          label="知识整理策略"
          hint="软件按最小知识单元保存：一条知识只表达一个结论，一份来源可拆成多条知识；所有正式修改仍需确认。"
        >
          {(ids) => (
            <TextArea
              {...ids}
              rows={8}
              maxLength={BASE_LIMITS.rules}
              value={form.rules}
              onChange={({ target }) => changeRules({ rules: target.value })}
            />
          )}
        </Field>
        <ChangedElsewhere
          form={{ changedTwice, refusals, keepOwn: keepOwnRules, takeTheirs: takeTheirRules }}
        />
        <div className="flex gap-2">
          <Button type="submit" kind="primary" disabled={isBusy}>
            保存知识策略
          </Button>
          <Button icon={<Download size={15} />} disabled={isBusy} onClick={exportBase}>
            导出完整备份
          </Button>
        </div>
        <p className="-mt-2 text-faint text-xs">
          备份包含来源原件、解析正文、原子知识、版本、来源关联及整理记录。
        </p>
      </form>
    </ViewFrame>
  );
}
