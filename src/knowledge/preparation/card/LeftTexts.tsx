/*
 * Offers unsaved text from a card or plan editor for copying or discarding once the card is
 * settled. `createKeptForm` gets the user and a place to look under, and nothing is drawn unless
 * the form counts as edited.
 */
import type { KnowledgeCard } from "common/knowledge";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { useAction } from "@/core/async";
import { copyText } from "@/core/format";
import { createKeptForm } from "@/core/saving/createKeptForm";
import { useAuth } from "@/core/session";
import { Button, useToast } from "@/core/ui";
import { PlainText } from "../../shared/PlainText";
import { Section } from "../Section";
import { FORMS } from "./TextsEditor";

/** What an ended page has left of an editor whose card others have settled since. It can be copied, not stored. */
export function LeftTexts({ of, card }: { of: keyof typeof FORMS; card: KnowledgeCard }) {
  const { textsOf, name } = FORMS[of];
  const userId = useAuth().user?.id;
  const toast = useToast();
  const { run } = useAction("复制失败");
  // The initialiser runs once per mount, so a later `card` prop doesn't create another form. The
  // place holds both kind and id, as in `knowledge-plan:12`, which keeps a card's two texts apart.
  const [left] = useState(() =>
    createKeptForm(userId, { place: `knowledge-${of}:${card.id}`, record: card, formOf: textsOf }),
  );
  const { isEdited, form } = useStore(left);
  const { start, change } = left;
  // `start` is itself the effect, so a function it returns would be run by React as the cleanup.
  useEffect(start, [start]);
  if (!isEdited) return null;

  // The plan may be gone, and its title with it.
  const text = [form.title, form.content].filter(Boolean).join("\n\n");
  const copy = () =>
    run(async () => {
      await copyText(text);
      // Reached only once the copy has succeeded; a rejection goes to `run` instead.
      toast.success("已复制");
    });
  // Discarding, once confirmed, changes the form back to the card's own texts.
  const actions = (
    <>
      <Button size="sm" onClick={copy}>
        复制
      </Button>
      <Button size="sm" onClick={() => window.confirm("放弃这些没保存的修改？") && change(textsOf(card))}>
        放弃
      </Button>
    </>
  );
  return (
    <Section
      title="没保存的修改"
      note={`${name}时写的。卡片已在别处处理，这里的内容没有存入，可以复制后另存。`}
      actions={actions}
    >
      <PlainText>{text}</PlainText>
    </Section>
  );
}
