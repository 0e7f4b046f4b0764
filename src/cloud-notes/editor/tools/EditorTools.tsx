import { ImagePlus, Paperclip, SquareCheckBig } from "lucide-react";
import { memo, useState } from "react";
import { IconButton, keepFocus } from "@/core/ui";
import { pickFile } from "../pickFile";
import type { EditorSession } from "../session";
import { FREQUENT_TOOLBAR_ACTIONS } from "./actions";
import { ActionButton } from "./controls";
import { EmptyLineMenu } from "./EmptyLineMenu";
import { LinkEditor } from "./LinkEditor";
import { MoreFormats } from "./MoreFormats";
import { SelectionTools } from "./SelectionTools";
import { TableTools } from "./TableTools";

interface EditorToolsProps {
  session: EditorSession;
  canAttach: boolean;
  canMakeTasks: boolean;
}

export const EditorTools = memo(function EditorTools({ session, canAttach, canMakeTasks }: EditorToolsProps) {
  const { editor } = session;
  const [isEditingLink, setEditingLink] = useState(false);
  const editLink = () => setEditingLink(true);
  const pickImage = () => pickFile("image/*", session.insertUploadedImage);
  const pickAttachment = () => pickFile("", session.insertUploadedAttachment);
  return (
    <>
      <div className="cloud-note-toolbar">
        <div role="toolbar" aria-label="笔记编辑工具" className="flex items-center py-1">
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset does not scroll sideways */}
          <div role="group" aria-label="常用格式，可左右滑动" className="cloud-note-strip flex-1 gap-2">
            {FREQUENT_TOOLBAR_ACTIONS.map((group) => (
              <div key={group[0]} className="flex">
                {group.map((name) => (
                  <ActionButton key={name} editor={editor} name={name} />
                ))}
              </div>
            ))}
            <div className="flex border-line border-l pl-2">
              <IconButton label="插入图片" onMouseDown={keepFocus} onClick={pickImage}>
                <ImagePlus size={16} />
              </IconButton>
              {canAttach && (
                <IconButton label="插入文件" onMouseDown={keepFocus} onClick={pickAttachment}>
                  <Paperclip size={16} />
                </IconButton>
              )}
              {canMakeTasks && (
                <IconButton
                  label="创建关联待办"
                  title="将选中文字或当前段落创建为待办"
                  onMouseDown={keepFocus}
                  onClick={session.createTodoFromParagraph}
                >
                  <SquareCheckBig size={16} />
                </IconButton>
              )}
            </div>
          </div>
          <MoreFormats editor={editor} editLink={editLink} />
        </div>
        {isEditingLink && <LinkEditor editor={editor} close={() => setEditingLink(false)} />}
        <TableTools editor={editor} />
      </div>
      <div>
        <SelectionTools editor={editor} editLink={editLink} />
      </div>
      {/* Goes along with the text when a row of the toolbar comes or goes. */}
      <div className="relative">
        <EmptyLineMenu
          editor={editor}
          pickImage={pickImage}
          pickFile={canAttach ? pickAttachment : undefined}
        />
      </div>
    </>
  );
});
