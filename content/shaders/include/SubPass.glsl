// The results of earlier sub-passes of a native render pass at the current pixel: SubPassInput(0), SubPassInput(1) and so on.
uniform sampler2D _SubPassInput0;
uniform sampler2D _SubPassInput1;
uniform sampler2D _SubPassInput2;
uniform sampler2D _SubPassInput3;
uniform sampler2D _SubPassInput4;
uniform sampler2D _SubPassInput5;
uniform sampler2D _SubPassInput6;
uniform sampler2D _SubPassInput7;

#define SubPassInput(i) texelFetch(_SubPassInput##i, ivec2(gl_FragCoord.xy), 0)
