/*
 * Draws any number of files with one set of layout controls, by setting their captions and drawing
 * them shifted to the given place.
 */
#include "app/screens/posts/file_plate.h"

#include "app/backend/records/content.h"
#include "app/core/draw_control.h"
#include "app/core/links.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/layout/project.h"

namespace quorli {

FilePlate::FilePlate(KW_Project& project)
    : plate_(*project.Find("FilePanel")),
      icon_(*project.Find("FileIcon")),
      name_(*project.Find<KW_Label>("FileNameLabel")),
      size_(*project.Find<KW_Label>("FileSizeLabel")) {}

const Rect& FilePlate::bounds() const { return plate_.bounds(); }

void FilePlate::Draw(const ContentData& file, const Rect& place) const {
  const Rect& home = plate_.bounds();
  const int dx = place.left - home.left;
  // Centres the controls: a plate 40 high in a place 60 high moves them down by 10.
  const int dy = place.top - home.top + (place.height() - home.height()) / 2;
  const int growth = place.width() - home.width();
  name_.SetCaption(GetFileName(file));
  size_.SetCaption(FormatByteSize(file.size));
  DrawIn(plate_, place);
  DrawMovedBy(icon_, dx, dy);
  // The labels also take up the difference in width, so a wider place shows more of a long name.
  for (KW_Label* label : {&name_, &size_}) {
    Rect line = label->bounds().MovedBy(dx, dy);
    line.right += growth;
    DrawIn(*label, line);
  }
}

}  // namespace quorli
